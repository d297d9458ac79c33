/** The programs whose files Dolva knows. The first three are followed while they have a document open. */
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
  /** The program opens it as a document of its own, which Dolva can follow and edit there. */
  readonly isProject: boolean;
}

const fileType = (program: CadProgramId, label: string, isProject = false): CadFileType => ({
  program,
  label,
  isProject,
});

/** Every file type that belongs to one program, by its extension. */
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

/** By a path, a file's name or a bare extension; null for files that belong to no program. */
export function cadFileType(path: string | null | undefined): CadFileType | null {
  const extension = path?.trim().split('.').at(-1)?.toLowerCase() ?? '';
  return Object.hasOwn(FILE_TYPES, extension) ? (FILE_TYPES[extension] ?? null) : null;
}

/** The program that has the file as a document of its own, if any. */
export function projectProgram(path: string | null | undefined): CadProgramId | null {
  const type = cadFileType(path);
  return type?.isProject ? type.program : null;
}

/** Whether a document's tab follows the running program instead of reading the file. */
export function followsProgram(path: string | null | undefined): boolean {
  const program = projectProgram(path);
  return program === 'archicad' || program === 'revit';
}
