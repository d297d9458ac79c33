const collator = new Intl.Collator(undefined, { sensitivity: 'base', numeric: true });

interface Listed {
  readonly name: string;
  readonly kind: 'file' | 'folder';
}

/**
 * Sorts entries as the explorer shows them: folders first, then by name. Case and accents are ignored, and
 * "Sheet 9" comes before "Sheet 10".
 */
export function compareExplorerEntries(a: Listed, b: Listed): number {
  if (a.kind !== b.kind) return a.kind === 'folder' ? -1 : 1;
  return collator.compare(a.name, b.name) || (a.name < b.name ? -1 : 1);
}
