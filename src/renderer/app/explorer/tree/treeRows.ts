import type { ExplorerEntry } from '../../../../shared/records/files';
import { type ExplorerState, folderFor, type PendingCreate } from '../state/treeState';

export type TreeRow =
  | {
      readonly kind: 'entry';
      readonly key: string;
      readonly depth: number;
      readonly entry: ExplorerEntry;
      readonly expanded: boolean;
    }
  | {
      readonly kind: 'create';
      readonly key: string;
      readonly depth: number;
      readonly creating: PendingCreate;
      /** Entries that already exist in the same folder. */
      readonly siblings: readonly ExplorerEntry[];
    }
  | { readonly kind: 'loading'; readonly key: string; readonly depth: number; readonly dir: string }
  | {
      readonly kind: 'error';
      readonly key: string;
      readonly depth: number;
      readonly dir: string;
      readonly message: string;
      readonly code: string;
    }
  | {
      readonly kind: 'truncated';
      readonly key: string;
      readonly depth: number;
      readonly dir: string;
      readonly shown: number;
    }
  | { readonly kind: 'empty'; readonly key: string; readonly depth: number; readonly dir: string };

export type EntryRow = Extract<TreeRow, { kind: 'entry' }>;
export type CreateRow = Extract<TreeRow, { kind: 'create' }>;

/** Returns the folder in which items that are created or dropped on a row are placed. */
export function folderOfRow(row: TreeRow): string {
  switch (row.kind) {
    case 'entry':
      return folderFor(row.entry);
    case 'create':
      return row.creating.parent;
    default:
      return row.dir;
  }
}

/** Contains a null character, so that it never equals a path. */
export const CREATE_ROW_KEY = '\0create';

export interface TreeRows {
  /** Visible rows of the expanded tree, from top to bottom. */
  readonly rows: readonly TreeRow[];
  readonly positions: ReadonlyMap<string, number>;
}

export function flattenExplorerRows(
  root: string,
  dirs: ExplorerState['dirs'],
  expanded: ExplorerState['expanded'],
  creating: PendingCreate | null,
): TreeRows {
  const rows: TreeRow[] = [];
  const positions = new Map<string, number>();

  function add(row: TreeRow): void {
    positions.set(row.key, rows.length);
    rows.push(row);
  }

  function visit(dir: string, depth: number): void {
    const listing = dirs[dir];
    const createsHere = creating?.parent === dir;
    if (createsHere) {
      const siblings = listing?.entries ?? [];
      add({ kind: 'create', key: CREATE_ROW_KEY, depth, creating, siblings });
    }
    if (!listing || (listing.status === 'loading' && listing.entries.length === 0)) {
      add({ kind: 'loading', key: `loading:${dir}`, depth, dir });
      return;
    }
    if (listing.status === 'error') {
      const message = listing.error || 'Could not read this folder.';
      add({ kind: 'error', key: `error:${dir}`, depth, dir, message, code: listing.errorCode ?? '' });
      return;
    }
    for (const entry of listing.entries) {
      const open = entry.kind === 'folder' && expanded[entry.path] === true;
      add({ kind: 'entry', key: entry.path, depth, entry, expanded: open });
      if (open) visit(entry.path, depth + 1);
    }
    if (listing.truncated) {
      add({ kind: 'truncated', key: `truncated:${dir}`, depth, dir, shown: listing.entries.length });
    } else if (listing.entries.length === 0 && !createsHere) {
      add({ kind: 'empty', key: `empty:${dir}`, depth, dir });
    }
  }

  visit(root, 0);
  return { rows, positions };
}
