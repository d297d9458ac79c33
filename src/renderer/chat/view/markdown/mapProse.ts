const FENCE = /^\s*(?:`{3}|~{3})/;

/** Changes every line of a Markdown text, except those in blocks of code. */
export function mapProse(text: string, change: (line: string) => string): string {
  let isCode = false;
  return text
    .split('\n')
    .map((line) => {
      if (FENCE.test(line)) isCode = !isCode;
      return isCode ? line : change(line);
    })
    .join('\n');
}
