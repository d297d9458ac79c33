import type { ProjectListingEntry } from '../../../shared/records/tools';

/** Folders with generated files, dependencies or data of other programs. */
export const SKIP_DIRECTORIES: ReadonlySet<string> = new Set([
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
  'dist',
  'build',
  'out',
  '.next',
  '.cache',
  'Library',
  '.Trash',
]);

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
