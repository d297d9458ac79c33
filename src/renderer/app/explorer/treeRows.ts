import type { ExplorerEntry } from '../../../shared/records/files';
import type { DirListing, PathSet } from './listings';

export type TreeRow =
  | {
      readonly kind: 'entry';
      readonly key: string;
      readonly depth: number;
      readonly entry: ExplorerEntry;
      readonly expanded: boolean;
    }
  | { readonly kind: 'loading'; readonly key: string; readonly depth: number }
  | {
      readonly kind: 'error';
      readonly key: string;
      readonly depth: number;
      readonly dir: string;
      readonly message: string;
      readonly code: string;
    }
  | { readonly kind: 'truncated'; readonly key: string; readonly depth: number; readonly shown: number }
  | { readonly kind: 'empty'; readonly key: string; readonly depth: number; readonly root: boolean };

export type EntryRow = Extract<TreeRow, { kind: 'entry' }>;

/** The tree as the list of rows that are open to view, from top to bottom. */
export function flattenExplorerRows(
  root: string,
  dirs: Readonly<Record<string, DirListing>>,
  expanded: PathSet,
): readonly TreeRow[] {
  const rows: TreeRow[] = [];

  function visit(dir: string, depth: number): void {
    const listing = dirs[dir];
    if (!listing || (listing.status === 'loading' && listing.entries.length === 0)) {
      rows.push({ kind: 'loading', key: `loading:${dir}`, depth });
      return;
    }
    if (listing.status === 'error') {
      const message = listing.error || 'Could not read this folder.';
      rows.push({ kind: 'error', key: `error:${dir}`, depth, dir, message, code: listing.errorCode ?? '' });
      return;
    }
    for (const entry of listing.entries) {
      const open = entry.kind === 'folder' && expanded[entry.path] === true;
      rows.push({ kind: 'entry', key: entry.path, depth, entry, expanded: open });
      if (open) visit(entry.path, depth + 1);
    }
    if (listing.truncated) {
      rows.push({ kind: 'truncated', key: `truncated:${dir}`, depth, shown: listing.entries.length });
    } else if (listing.entries.length === 0) {
      rows.push({ kind: 'empty', key: `empty:${dir}`, depth, root: depth === 0 });
    }
  }

  visit(root, 0);
  return rows;
}
