import { expect, test } from 'vitest';
import type { ExplorerEntry } from '../../../shared/records/files';
import type { DirListing } from './listings';
import { treeStep } from './treeKeys';
import { flattenExplorerRows } from './treeRows';

function entry(path: string, kind: 'file' | 'folder'): ExplorerEntry {
  return { name: path, path, kind, size: 0, mtimeMs: 0, ext: '' };
}

const ready = (...entries: ExplorerEntry[]): DirListing => ({ status: 'ready', entries, truncated: false });

/** plans (open) > [empty (open) > its empty row, a.pdf], closed, notes */
const rows = flattenExplorerRows(
  '/',
  {
    '/': ready(entry('plans', 'folder'), entry('closed', 'folder'), entry('notes', 'file')),
    plans: ready(entry('empty', 'folder'), entry('a.pdf', 'file')),
    empty: ready(),
  },
  { plans: true, empty: true },
);

test.each([
  ['ArrowDown', null, 'select plans'],
  ['ArrowUp', null, 'select notes'],
  // The row that says that a folder is empty is passed.
  ['ArrowDown', 'empty', 'select a.pdf'],
  ['ArrowUp', 'a.pdf', 'select empty'],
  ['ArrowRight', 'closed', 'expand closed'],
  ['ArrowRight', 'plans', 'select empty'],
  ['ArrowRight', 'empty', null],
  ['ArrowLeft', 'plans', 'collapse plans'],
  ['ArrowLeft', 'a.pdf', 'select plans'],
  ['ArrowLeft', 'notes', null],
  ['Enter', 'a.pdf', 'open a.pdf'],
  ['End', 'plans', 'select notes'],
])('%s on %s: %s', (key, selected, expected) => {
  const at = rows.findIndex((row) => row.key === selected);
  const step = treeStep({ key, metaKey: false }, rows, at, 'linux');
  const path = step?.kind === 'open' ? step.row.entry.path : step?.path;
  expect(step && `${step.kind} ${path}`).toBe(expected);
});
