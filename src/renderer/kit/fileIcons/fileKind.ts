import { cadFileType } from '../../../shared/cad/programs';

/** Kind of a file by its icon and colours. It doesn't decide which viewer opens the file. */
export type FileKind =
  | 'pdf'
  | 'word'
  | 'excel'
  | 'text'
  | 'revit'
  | 'navisworks'
  | 'archicad'
  | 'ifc'
  | 'rhino'
  | 'model'
  | 'dwg'
  | 'zip'
  | 'image'
  | 'generic'
  | 'folder';

const EXTENSIONS: Readonly<Partial<Record<FileKind, string>>> = {
  image: 'png jpg jpeg gif webp tif tiff bmp heic svg',
  pdf: 'pdf',
  word: 'doc docx rtf odt',
  excel: 'xls xlsx xlsm csv tsv',
  text: 'md markdown txt log',
  ifc: 'ifc ifczip ifcxml',
  rhino: '3dm',
  model: 'glb gltf obj fbx stl blend',
  dwg: 'dwg dwt dxf',
  zip: 'zip 7z rar tar gz',
};

const KIND_OF = new Map(
  Object.entries(EXTENSIONS).flatMap(([kind, extensions]) =>
    extensions.split(' ').map((extension) => [extension, kind as FileKind] as const),
  ),
);

export function fileKindOf(
  filename?: string | null,
  ext?: string | null,
  attachmentKind?: string | null,
): FileKind {
  if (attachmentKind === 'folder' || attachmentKind === 'image') return attachmentKind;
  const named = filename?.includes('.') ? filename.split('.').at(-1) : '';
  const key = (ext || named || '').toLowerCase().replace(/^\./, '').trim();
  const known = KIND_OF.get(key);
  if (known) return known;
  const program = cadFileType(key)?.program;
  return program === 'archicad' || program === 'revit' || program === 'navisworks' ? program : 'generic';
}

interface FileKindColors {
  /** Colour of the sheet at its top left. */
  readonly bodyFrom: string;
  /** Colour of the sheet at its bottom right. */
  readonly bodyTo: string;
  readonly fold: string;
  readonly badge: string;
}

// biome-ignore format: one line for each kind keeps this readable as a table.
export const FILE_KIND_COLORS: Readonly<Record<Exclude<FileKind, 'folder'>, FileKindColors>> = {
  pdf: { bodyFrom: '#FF9A92', bodyTo: '#E5484D', fold: '#FFE3E0', badge: '#A52A31' },
  word: { bodyFrom: '#8DBBFF', bodyTo: '#2F6BFF', fold: '#E3EEFF', badge: '#1B3FA6' },
  excel: { bodyFrom: '#78DDB0', bodyTo: '#1FA971', fold: '#DDF6EA', badge: '#11704A' },
  text: { bodyFrom: '#C7CDD9', bodyTo: '#838DA3', fold: '#EEF0F5', badge: '#4A5366' },
  revit: { bodyFrom: '#7BD6F7', bodyTo: '#1E9BD7', fold: '#DDF3FC', badge: '#0B5F8A' },
  navisworks: { bodyFrom: '#C2A8FF', bodyTo: '#7B52E8', fold: '#EBE3FF', badge: '#4C2FA8' },
  archicad: { bodyFrom: '#FF9DC0', bodyTo: '#E5457F', fold: '#FFE0EB', badge: '#9B2455' },
  ifc: { bodyFrom: '#6FE0D6', bodyTo: '#1FA39A', fold: '#D9F7F4', badge: '#0F6F69' },
  rhino: { bodyFrom: '#A9B4C8', bodyTo: '#56657F', fold: '#E6EAF1', badge: '#2F3B50' },
  model: { bodyFrom: '#6FE0D6', bodyTo: '#1FA39A', fold: '#D9F7F4', badge: '#0F6F69' },
  dwg: { bodyFrom: '#FFB27A', bodyTo: '#EA6A1A', fold: '#FFE8D6', badge: '#9A4208' },
  image: { bodyFrom: '#FFDA7A', bodyTo: '#F2A81D', fold: '#FFF1CC', badge: '#8A5B00' },
  zip: { bodyFrom: '#D8BC8E', bodyTo: '#A07A47', fold: '#F3E7D3', badge: '#5E4527' },
  generic: { bodyFrom: '#E6E7EC', bodyTo: '#ABACB3', fold: '#F5F6FA', badge: '#5C5C5E' },
};
