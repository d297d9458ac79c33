import type { ProjectListingEntry } from '../../../shared/records/tools';

/** Folders that hold what programs made for themselves. */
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

/** Files without an extension count as text, too. */
export const TEXT_EXTENSIONS: ReadonlySet<string> = new Set(
  `txt md markdown rst csv tsv json yaml yml xml html htm css scss js mjs cjs ts tsx jsx py rb go rs java kt
  swift c h cpp hpp cs sh zsh bash ps1 bat toml ini cfg conf env log sql gitignore ifc ifcxml dxf obj mtl gltf
  svg lsp scr dcl gdl xmlbim bcf tex`.split(/\s+/),
);

/** Such names are for programs; this one file shows people what to fill in. */
export function isHidden(name: string): boolean {
  return name.startsWith('.') && name !== '.env.example';
}

const { compare } = new Intl.Collator();

/** The order in which people read names. */
export function byName(a: { readonly name: string }, b: { readonly name: string }): number {
  return compare(a.name, b.name);
}

/** Length of the entry in the JSON text of the list, with the comma that parts it from the next. */
export function manifestEntryCost({ path, kind, size, ext, preview }: ProjectListingEntry): number {
  return JSON.stringify({ path, kind, size, ext, preview }).length + 1;
}
