/** Returns the platform's name for the place of deleted files. */
export function trashPlaceName(): string {
  return dolva.platform === 'win32' ? 'Recycle Bin' : 'Trash';
}

const FILE_MANAGERS: Readonly<Record<string, string>> = {
  darwin: 'Reveal in Finder',
  win32: 'Reveal in File Explorer',
};

export function revealLabel(): string {
  return FILE_MANAGERS[dolva.platform] ?? 'Show in file manager';
}
