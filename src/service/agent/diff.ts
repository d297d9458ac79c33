/** Returns the diff for the whole text of a file. Applying it ends the last line, so that line isn't ended here. */
export function newFileDiff(text: string): string {
  return `+${text.replace(/\r?\n$/, '').replaceAll('\n', '\n+')}`;
}
