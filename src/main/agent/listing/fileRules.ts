import { homedir } from 'node:os';
import { join, resolve } from 'node:path';
import type { ProjectListingEntry } from '../../../shared/records/tools';

/** Folders with dependencies or data of other programs. */
const FOREIGN_FOLDERS: ReadonlySet<string> = new Set([
  'node_modules',
  '.git',
  '.svn',
  '.hg',
  '.DS_Store',
  '__pycache__',
  '.venv',
  'venv',
  '.idea',
  '.vscode',
  '.next',
  '.cache',
  '.Trash',
]);

/** Folders into which programs are built. In other projects, they may contain plans. */
const BUILT_FOLDERS: ReadonlySet<string> = new Set(['dist', 'build', 'out']);

/** Matches the files that describe how a program is built. */
const PROGRAM_FILE =
  /^(?:package\.json|CMakeLists\.txt|Makefile|pom\.xml|build\.gradle(?:\.kts)?|Cargo\.toml|go\.mod|pyproject\.toml|setup\.py|.+\.(?:sln|csproj|vcxproj))$/i;

/**
 * Returns a function that tells whether a folder below another one is left out of lists and searches, because
 * it contains generated files, dependencies or data of other programs.
 */
export function leftOutFolders(
  folder: string,
  entries: readonly { readonly name: string }[],
  home = homedir(),
  dataFolder = process.env.DOLVA_USER_DATA,
): (name: string) => boolean {
  return (name) =>
    FOREIGN_FOLDERS.has(name) ||
    // macOS and Windows keep the data of all programs there.
    (/^(?:Library|AppData)$/.test(name) && folder === home) ||
    // The app's own data contains the sign-in.
    (dataFolder !== undefined && join(folder, name) === resolve(dataFolder)) ||
    (BUILT_FOLDERS.has(name) && entries.some((entry) => PROGRAM_FILE.test(entry.name)));
}

/** Extensions of text files. Files without an extension are treated as text, too. */
export const TEXT_EXTENSIONS: ReadonlySet<string> = new Set(
  `txt md markdown rst csv tsv json yaml yml xml html htm css scss js mjs cjs ts tsx jsx py rb go rs java kt
  swift c h cpp hpp cs sh zsh bash ps1 bat toml ini cfg conf env log sql gitignore ifc ifcxml dxf obj mtl gltf
  svg lsp scr dcl gdl xmlbim bcf tex`.split(/\s+/),
);

/** Whether a file is hidden. `.env.example` is not, because it shows users which settings to fill in. */
export function isHidden(name: string): boolean {
  return name.startsWith('.') && name !== '.env.example';
}

const { compare } = new Intl.Collator();

/** Compares names as users expect them to be sorted. */
export function byName(a: { readonly name: string }, b: { readonly name: string }): number {
  return compare(a.name, b.name);
}

/** Returns the length of the entry in the JSON text of the list, including the comma after it. */
export function manifestEntryCost({ path, kind, size, ext, preview }: ProjectListingEntry): number {
  return JSON.stringify({ path, kind, size, ext, preview }).length + 1;
}
