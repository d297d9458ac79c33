/**
 * CAD programs whose files Dolva recognises. Documents of the first three are followed while they are open
 * there.
 */
export type CadProgramId = 'archicad' | 'revit' | 'rhino' | 'navisworks' | 'blender';

export interface CadProgram {
  readonly id: CadProgramId;
  readonly label: string;
  readonly maker: string;
}

export const CAD_PROGRAMS: Readonly<Record<CadProgramId, CadProgram>> = {
  archicad: { id: 'archicad', label: 'Archicad', maker: 'Graphisoft' },
  revit: { id: 'revit', label: 'Revit', maker: 'Autodesk' },
  rhino: { id: 'rhino', label: 'Rhino', maker: 'McNeel' },
  navisworks: { id: 'navisworks', label: 'Navisworks', maker: 'Autodesk' },
  blender: { id: 'blender', label: 'Blender', maker: 'Blender Foundation' },
};

export interface CadFileType {
  readonly program: CadProgramId;
  readonly label: string;
  /** Whether the program opens the file as a document of its own, which Dolva can follow and edit there. */
  readonly isProject: boolean;
}

const fileType = (program: CadProgramId, label: string, isProject = false): CadFileType => ({
  program,
  label,
  isProject,
});

/** File types that belong to a single program, keyed by extension. */
const FILE_TYPES: Readonly<Record<string, CadFileType>> = {
  pln: fileType('archicad', 'Archicad project', true),
  pla: fileType('archicad', 'Archicad archive project', true),
  tpl: fileType('archicad', 'Archicad project template', true),
  bpn: fileType('archicad', 'Archicad backup project'),
  rvt: fileType('revit', 'Revit project', true),
  rfa: fileType('revit', 'Revit family'),
  rte: fileType('revit', 'Revit project template'),
  rft: fileType('revit', 'Revit family template'),
  '3dm': fileType('rhino', 'Rhino model', true),
  nwd: fileType('navisworks', 'Navisworks model'),
  nwc: fileType('navisworks', 'Navisworks cache'),
  nwf: fileType('navisworks', 'Navisworks file set'),
  blend: fileType('blender', 'Blender scene'),
};

export const CAD_EXTENSIONS: readonly string[] = Object.keys(FILE_TYPES);

/** Returns the type of a path, a file name or a bare extension, or null if it belongs to no program. */
export function cadFileType(path: string | null | undefined): CadFileType | null {
  const extension = path?.trim().split('.').at(-1)?.toLowerCase() ?? '';
  return Object.hasOwn(FILE_TYPES, extension) ? (FILE_TYPES[extension] ?? null) : null;
}

/** Returns the program that opens the file as a document of its own, or null. */
export function projectProgram(path: string | null | undefined): CadProgramId | null {
  const type = cadFileType(path);
  return type?.isProject ? type.program : null;
}

/** Whether a document's tab follows the running program instead of reading the file. */
export function followsProgram(path: string | null | undefined): boolean {
  const program = projectProgram(path);
  return program === 'archicad' || program === 'revit';
}
