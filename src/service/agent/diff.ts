/** Lines of a text as a patch adds them. */
export function addedLines(text: string): string {
  return `+${text.replaceAll('\n', '\n+')}`;
}
