/**
 * Returns the form by which paths are compared: one kind of slash, no case where the file system knows none, and "ü" as
 * one letter, which Finder of macOS writes as two.
 */
export function pathKey(path: string, platform: string = dolva.platform): string {
  const slashed = path.replaceAll('\\', '/');
  if (platform === 'darwin') return slashed.normalize('NFC').toLowerCase();
  return platform === 'win32' ? slashed.toLowerCase() : slashed;
}
