import { NEWEST_ARCHICAD, OLDEST_ARCHICAD } from './cad/archicad/plugin';

/** Template for a new project folder. */
export interface ProjectTemplate {
  readonly id: string;
  readonly title: string;
  readonly description: string;
  /** Extensions of the starter files. Each file gets the name of the folder. */
  readonly files: readonly string[];
  /** Program version that the starter files must be made for; the newest one if missing. */
  readonly starterVersion?: number;
}

const ARCHICADS = Array.from(
  { length: NEWEST_ARCHICAD - OLDEST_ARCHICAD + 1 },
  (_, age) => NEWEST_ARCHICAD - age,
);

export const PROJECT_TEMPLATES: readonly ProjectTemplate[] = [
  { id: 'empty', title: 'Empty folder', description: 'Just the folder, no files', files: [] },
  ...ARCHICADS.map((version) => ({
    id: `archicad-${version}`,
    title: `Archicad ${version}`,
    description: `An empty Archicad ${version} project`,
    files: ['pln'],
    ...(version !== NEWEST_ARCHICAD && { starterVersion: version }),
  })),
  { id: 'revit', title: 'Revit', description: 'An empty Revit project', files: ['rvt'] },
  {
    id: 'revit-navisworks',
    title: 'Revit + Navisworks',
    description: 'Revit and Navisworks, both empty',
    files: ['rvt', 'nwf'],
  },
];

export function projectTemplate(id: unknown): ProjectTemplate | undefined {
  return PROJECT_TEMPLATES.find((template) => template.id === id);
}

/** Templates that need a starter file from the service, because Archicad doesn't open an empty file. */
export const STARTED_TEMPLATES = PROJECT_TEMPLATES.filter(({ files }) => files.includes('pln'));
