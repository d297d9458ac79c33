/** Extensions of folders that Finder shows as a single file. */
const PACKAGES = /\.(?:app|bundle|framework|key|numbers|pages|photoslibrary|rtfd|sketch|xcodeproj)$/i;

/** Whether a folder opens in a program instead of showing its content. */
export const isMacPackage = (name: string, platform = process.platform): boolean =>
  platform === 'darwin' && PACKAGES.test(name);
