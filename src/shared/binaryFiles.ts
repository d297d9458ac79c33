/** Extensions of files without plain text, keyed by what users call such files. */
const BINARY_KINDS: Readonly<Record<string, string>> = {
  'Excel files': 'xls xlsx xlsm xlsb xltx ods numbers',
  'Word files': 'doc docx docm dotx odt pages',
  'PowerPoint files': 'ppt pptx pptm odp',
  'PDF files': 'pdf',
  pictures: 'png jpg jpeg gif webp bmp tif tiff ico icns heic avif psd',
  'models and drawings':
    'pln pla bpn gsm rvt rfa rte rft nwd nwc nwf 3dm dwg dwt dgn dwf dwfx skp skb blend fbx glb 3ds max ifczip',
  archives: 'zip gz tgz rar 7z dmg',
  'films and recordings': 'mp4 mov mp3 wav',
  fonts: 'woff woff2 ttf otf',
  databases: 'sqlite db',
  programs: 'exe dll so dylib bin class jar pyc o a lib node wasm',
};

const KIND_OF: ReadonlyMap<string, string> = new Map(
  Object.entries(BINARY_KINDS).flatMap(([kind, extensions]) =>
    extensions.split(' ').map((extension) => [extension, kind]),
  ),
);

/**
 * Returns what users call files with this extension, such as "Excel files". Returns null if the file may
 * contain plain text, as IFC, DXF and OBJ files do.
 */
export function binaryKindOf(path: string): string | null {
  const [, extension = ''] = /\.([^./\\]+)$/.exec(path) ?? [];
  return KIND_OF.get(extension.toLowerCase()) ?? null;
}
