/** A line of a file with the line break that ends it, which is empty for an unfinished last line. */
export interface FileLine {
  readonly text: string;
  readonly end: string;
}

/** Splits a text into the same lines as `splitTextLines`, but keeps their line breaks. */
export function fileLines(text: string): readonly FileLine[] {
  const lines = text.match(/[^\r\n]*(?:\r\n|\r|\n)|[^\r\n]+$/g) ?? [];
  return lines.map((line) => {
    const content = line.replace(/[\r\n]+$/, '');
    return { text: content, end: line.slice(content.length) };
  });
}

/** Returns the type of line break that a text uses, or undefined if it has only one line. */
export function lineBreakOf(text: string): string | undefined {
  return ['\r\n', '\n', '\r'].find((lineBreak) => text.includes(lineBreak));
}
