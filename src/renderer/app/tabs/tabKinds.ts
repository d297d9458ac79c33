import { CAD_EXTENSIONS } from '../../../shared/cad/programs';
import { extensionOf } from '../../kit/text/text';

/** Kinds of tabs. The kind determines the viewer. */
const TAB_KINDS = [
  'pdf',
  'xlsx',
  'csv',
  'docx',
  'bim',
  /** Accepted in stored tabs. IFC files open as `model`. */
  'ifc',
  'model',
  'url',
  'image',
  'text',
  'markdown',
  'subagent',
  'file',
  'zip',
] as const;

export type TabKind = (typeof TAB_KINDS)[number];

export function isTabKind(value: unknown): value is TabKind {
  return (TAB_KINDS as readonly unknown[]).includes(value);
}

const set = (extensions: string): ReadonlySet<string> => new Set(extensions.split(' '));

const PDF = set('pdf');
const IMAGE = set('png jpg jpeg gif webp bmp svg');

/** The first entry that contains an extension determines the kind. */
const KINDS_OF_FILES: readonly (readonly [TabKind, ReadonlySet<string>])[] = [
  ['pdf', PDF],
  ['xlsx', set('xlsx xls xlsm')],
  ['csv', set('csv tsv')],
  ['docx', set('docx')],
  ['model', set('ifc ifczip 3dm glb gltf obj fbx stl blend')],
  // Only Archicad can open its backup files.
  ['bim', new Set(CAD_EXTENSIONS.filter((extension) => extension !== 'bpn'))],
  ['zip', set('zip')],
  ['image', IMAGE],
  ['markdown', set('md markdown mdx')],
  ['url', set('html htm xhtml')],
];

const TEXT = set(
  'txt json xml yaml yml toml ini log css js mjs cjs ts tsx jsx py rb sh zsh bash ps1 bat sql java kt c h cpp ' +
    'hpp cs go rs swift dxf',
);

/** Extensions by which a text is recognized as a file name. */
const KNOWN_DOCUMENT_EXTENSIONS: ReadonlySet<string> = new Set([
  ...KINDS_OF_FILES.flatMap(([, extensions]) => [...extensions]),
  ...set('txt json xml yaml yml log py js ts dxf dwg dwt'),
]);

export function isHttpUrl(text: string): boolean {
  return /^\s*https?:\/\//i.test(text);
}

/**
 * Whether a tab shows a window that a web page has opened, for example to fill it with a document of its own.
 * Such a window can't be opened again.
 */
export function isWindowAddress(src: string): boolean {
  return /^about:blank#\d+$/.test(src);
}

/**
 * Returns the extension in lower case without its dot. For URLs, uses the path. Names such as ".gitignore"
 * count as extensions.
 */
export function pathExtension(text: string): string {
  const trimmed = text.trim();
  return extensionOf(isHttpUrl(trimmed) && URL.canParse(trimmed) ? new URL(trimmed).pathname : trimmed);
}

export function tabKindForPath(text: string): TabKind {
  const extension = pathExtension(text);
  if (isHttpUrl(text)) return PDF.has(extension) ? 'pdf' : IMAGE.has(extension) ? 'image' : 'url';
  const known = KINDS_OF_FILES.find(([, extensions]) => extensions.has(extension));
  if (known) return known[0];
  return extension === '' || TEXT.has(extension) ? 'text' : 'file';
}

/** Whether a text, such as a link or a name in a message, refers to something that a tab can show. */
export function isOpenableTarget(text: string): boolean {
  const target = text.trim();
  if (target === '') return false;
  if (isHttpUrl(target) || isWholePath(target) || /^file:\/\//i.test(target)) return true;
  // Texts such as "mailto:ada@office.pdf" look like a file name.
  return !/^[a-z][a-z\d+.-]+:/i.test(target) && isKnownDocument(target);
}

export function isKnownDocument(path: string): boolean {
  return KNOWN_DOCUMENT_EXTENSIONS.has(pathExtension(path));
}

/** Whether a path is absolute or starts in the user's home folder. */
function isWholePath(text: string): boolean {
  return /^(?:~?\/|~\\|[a-z]:[/\\]|\\\\)/i.test(text);
}
