import type { ExplorerEntry } from './records/files';

export const NEW_FILE_GROUPS = [
  { id: 'documents', heading: 'Documents' },
  { id: 'revit', heading: 'Revit' },
  { id: 'navisworks', heading: 'Navisworks' },
  { id: 'autocad', heading: 'AutoCAD' },
  { id: 'archicad', heading: 'Archicad' },
  { id: 'bim', heading: 'BIM' },
] as const;

export type NewFileGroup = (typeof NEW_FILE_GROUPS)[number]['id'];

/** A type of file that the explorer can create. */
export interface NewFileType {
  /** Same as the extension. */
  readonly id: string;
  readonly label: string;
  readonly ext: string;
  readonly group: NewFileGroup;
  /** Whether the file is created empty, because only its own program can write valid content. */
  readonly placeholder: boolean;
}

export const NEW_FILE_TYPES: readonly NewFileType[] = [
  blank('docx', 'Word document', 'documents'),
  blank('xlsx', 'Excel workbook', 'documents'),
  blank('pdf', 'PDF document', 'documents'),
  blank('md', 'Markdown', 'documents'),
  blank('csv', 'CSV table', 'documents'),
  blank('txt', 'Text file', 'documents'),
  placeholder('rvt', 'Revit project', 'revit'),
  placeholder('rfa', 'Revit family', 'revit'),
  placeholder('rte', 'Revit project template', 'revit'),
  placeholder('rft', 'Revit family template', 'revit'),
  placeholder('nwd', 'Navisworks published model', 'navisworks'),
  placeholder('nwc', 'Navisworks cache', 'navisworks'),
  placeholder('nwf', 'Navisworks file set', 'navisworks'),
  placeholder('dwg', 'AutoCAD drawing', 'autocad'),
  placeholder('dwt', 'AutoCAD template', 'autocad'),
  blank('dxf', 'DXF drawing', 'autocad'),
  placeholder('pln', 'Archicad project', 'archicad'),
  placeholder('pla', 'Archicad archive', 'archicad'),
  placeholder('tpl', 'Archicad template', 'archicad'),
  blank('ifc', 'IFC model', 'bim'),
];

export function newFileType(id: string): NewFileType | undefined {
  return NEW_FILE_TYPES.find((type) => type.id === id);
}

/** Whether a file is still empty because its own program hasn't saved it yet. */
export function isPlaceholderFile({
  kind,
  size,
  ext,
}: Pick<ExplorerEntry, 'kind' | 'size' | 'ext'>): boolean {
  return kind === 'file' && size === 0 && newFileType(ext)?.placeholder === true;
}

function blank(ext: string, label: string, group: NewFileGroup): NewFileType {
  return { id: ext, label, ext, group, placeholder: false };
}

function placeholder(ext: string, label: string, group: NewFileGroup): NewFileType {
  return { id: ext, label, ext, group, placeholder: true };
}
