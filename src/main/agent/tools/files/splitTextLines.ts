/**
 * Splits a text into lines, with any type of line break. A line break at the end doesn't start another line.
 */
export function splitTextLines(text: string): string[] {
  const lines = text.split(/\r\n|\r|\n/);
  if (lines.at(-1) === '') lines.pop();
  return lines;
}
