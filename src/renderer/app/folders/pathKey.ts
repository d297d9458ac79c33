/**
 * Returns a path in the form that is used for comparisons: with forward slashes, in lower case where the file
 * system ignores the case, and on macOS in composed Unicode form, because Finder writes "ü" as two
 * characters.
 */
export function pathKey(path: string, platform: string = dolva.platform): string {
  const slashed = path.replaceAll('\\', '/');
  if (platform === 'darwin') return slashed.normalize('NFC').toLowerCase();
  return platform === 'win32' ? slashed.toLowerCase() : slashed;
}
