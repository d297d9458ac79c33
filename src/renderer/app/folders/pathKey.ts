/** The form by which paths are compared: one kind of slash, and no case where the file system knows none. */
export function pathKey(path: string, platform: string = dolva.platform): string {
  const slashed = path.replaceAll('\\', '/');
  return platform === 'darwin' || platform === 'win32' ? slashed.toLowerCase() : slashed;
}
