/** Returns a text as added lines of a diff. */
export function addedLines(text: string): string {
  return `+${text.replaceAll('\n', '\n+')}`;
}

/** Returns the diff for the whole text of a file. Applying it ends the last line, so that line isn't ended here. */
export function newFileDiff(text: string): string {
  return addedLines(text.replace(/\r?\n$/, ''));
}
