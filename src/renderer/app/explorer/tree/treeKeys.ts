import type { ExplorerEntry } from '../../../../shared/records/files';
import type { EntryRow, TreeRow } from './treeRows';

export interface TreeKey {
  readonly key: string;
  readonly metaKey: boolean;
  readonly ctrlKey: boolean;
}

export type TreeStep =
  | { readonly kind: 'select'; readonly path: string }
  | { readonly kind: 'expand'; readonly path: string }
  | { readonly kind: 'collapse'; readonly path: string }
  | { readonly kind: 'rename'; readonly path: string }
  | { readonly kind: 'trash'; readonly path: string }
  /** Toggles a folder or opens a file. */
  | { readonly kind: 'open'; readonly entry: ExplorerEntry };

/** Returns the nearest row with an entry in one direction. Skips rows that only show a status. */
function entryFrom(
  rows: readonly TreeRow[],
  from: number,
  direction: 1 | -1,
  fits: (row: EntryRow) => boolean = () => true,
): EntryRow | null {
  for (let at = from; at >= 0 && at < rows.length; at += direction) {
    const row = rows[at];
    if (row?.kind === 'entry' && fits(row)) return row;
  }
  return null;
}

/**
 * Returns the action of a key in the tree. `at` is the position of the selected row, or −1 for none, and
 * `pageRows` the number of rows that fit the view.
 */
export function treeStep(
  { key, metaKey, ctrlKey }: TreeKey,
  rows: readonly TreeRow[],
  at: number,
  pageRows: number,
  platform: string,
): TreeStep | null {
  const selected = rows[at];
  const current = selected?.kind === 'entry' ? selected : null;
  const select = (row: EntryRow | null): TreeStep | null => row && { kind: 'select', path: row.entry.path };
  const act = (kind: 'rename' | 'trash'): TreeStep | null => current && { kind, path: current.entry.path };
  const open = (): TreeStep | null => current && { kind: 'open', entry: current.entry };
  const isMac = platform === 'darwin';
  switch (key) {
    case 'ArrowDown':
      return isMac && metaKey ? open() : select(entryFrom(rows, at + 1, 1));
    case 'ArrowUp':
      return select(entryFrom(rows, at < 0 ? rows.length - 1 : at - 1, -1));
    case 'PageDown':
      return select(entryFrom(rows, Math.min(at + pageRows, rows.length - 1), -1));
    case 'PageUp':
      return select(entryFrom(rows, Math.max(at - pageRows, 0), 1));
    case 'Home':
      return select(entryFrom(rows, 0, 1));
    case 'End':
      return select(entryFrom(rows, rows.length - 1, -1));
    case 'ArrowRight': {
      if (current?.entry.kind !== 'folder') return null;
      if (!current.expanded) return { kind: 'expand', path: current.entry.path };
      const child = rows[at + 1];
      return child?.kind === 'entry' && child.depth > current.depth ? select(child) : null;
    }
    case 'ArrowLeft':
      if (!current) return null;
      if (current.expanded) return { kind: 'collapse', path: current.entry.path };
      return select(entryFrom(rows, at - 1, -1, (row) => row.depth < current.depth));
    case 'Enter':
      return isMac ? act('rename') : open();
    case 'F2':
      return act('rename');
    case 'Delete':
      return act('trash');
    case 'Backspace':
      return metaKey || ctrlKey ? act('trash') : null;
    default:
      return null;
  }
}

/**
 * Returns the path to select after an entry was deleted: the next entry outside it, or else the previous one.
 */
export function neighbourOf(rows: readonly TreeRow[], at: number): string | null {
  const gone = rows[at];
  if (gone?.kind !== 'entry') return null;
  const next = entryFrom(rows, at + 1, 1, (row) => row.depth <= gone.depth);
  return (next ?? entryFrom(rows, at - 1, -1))?.entry.path ?? null;
}
