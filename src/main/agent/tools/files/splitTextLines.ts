/** Lines as any system ends them; a line break at the end begins no further one. */
export function splitTextLines(text: string): string[] {
  const lines = text.split(/\r\n|\r|\n/);
  if (lines.at(-1) === '') lines.pop();
  return lines;
}
