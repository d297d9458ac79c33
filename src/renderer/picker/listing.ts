import type { DialogRequest, FolderItem } from '../../shared/pageWire';

export type SortKey = 'name' | 'size' | 'date';

export interface Sorting {
  readonly by: SortKey;
  readonly descending: boolean;
}

const names = new Intl.Collator(undefined, { numeric: true, sensitivity: 'base' });

const COMPARE: Readonly<Record<SortKey, (a: FolderItem, b: FolderItem) => number>> = {
  name: (a, b) => names.compare(a.name, b.name),
  size: (a, b) => (a.size ?? 0) - (b.size ?? 0),
  date: (a, b) => a.mtimeMs - b.mtimeMs,
};

/** Folders come first in every order, so that the way deeper is always at the top. */
export function sortItems(items: readonly FolderItem[], { by, descending }: Sorting): readonly FolderItem[] {
  const direction = descending ? -1 : 1;
  return [...items].sort((a, b) => {
    if (a.kind !== b.kind) return a.kind === 'folder' ? -1 : 1;
    return direction * COMPARE[by](a, b) || names.compare(a.name, b.name);
  });
}

function hasExtension(name: string, extensions: readonly string[]): boolean {
  const lower = name.toLowerCase();
  return extensions.some((extension) => extension === '*' || lower.endsWith(`.${extension.toLowerCase()}`));
}

/** What the list shows: nothing hidden, and no file that the chosen filter leaves out. */
export function visibleItems(
  items: readonly FolderItem[],
  extensions: readonly string[] | undefined,
): readonly FolderItem[] {
  return items.filter(
    ({ kind, name }) =>
      !name.startsWith('.') && (kind === 'folder' || !extensions || hasExtension(name, extensions)),
  );
}

/** Files stand in a dialog for folders too, as they tell one folder from another, but can't be picked. */
export function canPick({ kind }: FolderItem, request: DialogRequest): boolean {
  return kind === 'folder' || request.files;
}

function startsLike(name: string, start: string): boolean {
  return name.toLowerCase().startsWith(start.toLowerCase());
}

/** The names that complete what is being typed. Hidden ones come only to somebody who types the dot. */
export function completionsOf(
  items: readonly FolderItem[],
  start: string,
  request: DialogRequest,
): readonly FolderItem[] {
  return items.filter(
    (item) =>
      canPick(item, request) && startsLike(item.name, start) && (start !== '' || !item.name.startsWith('.')),
  );
}

/**
 * The row that typed letters lead to, from the current one on and round the end. One letter again and again
 * goes from match to match; more letters stay on the row as long as it fits.
 */
export function rowOfTyped(rows: readonly FolderItem[], typed: string, cursor: number): number {
  const letter = typed.charAt(0);
  const repeats = typed === letter.repeat(typed.length);
  const start = repeats ? letter : typed;
  const first = cursor + (repeats ? 1 : 0);
  for (let step = 0; step < rows.length; step++) {
    const row = (Math.max(first, 0) + step) % rows.length;
    if (startsLike(rows[row]?.name ?? '', start)) return row;
  }
  return -1;
}
