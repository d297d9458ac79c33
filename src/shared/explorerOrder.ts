const collator = new Intl.Collator(undefined, { sensitivity: 'base', numeric: true });

interface Listed {
  readonly name: string;
  readonly kind: 'file' | 'folder';
}

/** The order of the explorer: folders first, then by name, without regard to case and accents, with sheet 9 before sheet 10. */
export function compareExplorerEntries(a: Listed, b: Listed): number {
  if (a.kind !== b.kind) return a.kind === 'folder' ? -1 : 1;
  return collator.compare(a.name, b.name) || (a.name < b.name ? -1 : 1);
}
