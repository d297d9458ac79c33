/** Returns a text as added lines of a diff. */
export function addedLines(text: string): string {
  return `+${text.replaceAll('\n', '\n+')}`;
}
