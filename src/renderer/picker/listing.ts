import { foldedText } from '../../shared/foldedText';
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

/** Sorts the items. Folders always come first, so that they are easy to find. */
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

/** Returns the items that the list shows: no hidden ones, and only files that match the filter. */
export function visibleItems(
  items: readonly FolderItem[],
  extensions: readonly string[] | undefined,
): readonly FolderItem[] {
  return items.filter(
    ({ kind, name }) =>
      !name.startsWith('.') && (kind === 'folder' || !extensions || hasExtension(name, extensions)),
  );
}

/**
 * Whether an item can be picked. A dialog for folders also shows files, which help to recognise a folder, but
 * they can't be picked.
 */
export function canPick({ kind }: FolderItem, request: DialogRequest): boolean {
  return kind === 'folder' || request.files;
}

/**
 * Returns the items that complete the typed beginning of a name. Hidden items are only included if it begins
 * with a dot.
 */
export function completionsOf(
  items: readonly FolderItem[],
  start: string,
  request: DialogRequest,
): readonly FolderItem[] {
  return items.filter(
    (item) =>
      canPick(item, request) &&
      foldedText(item.name).startsWith(foldedText(start)) &&
      (start !== '' || !item.name.startsWith('.')),
  );
}
