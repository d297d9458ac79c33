import { expect, test } from 'vitest';
import type { ExplorerEntry } from '../../../../shared/records/files';
import type { DirListing } from '../state/treeState';
import { neighbourOf, treeStep } from './treeKeys';
import { flattenExplorerRows } from './treeRows';

function entry(path: string, kind: 'file' | 'folder'): ExplorerEntry {
  return { name: path, path, kind, size: 0, mtimeMs: 0, ext: '' };
}

const ready = (...entries: ExplorerEntry[]): DirListing => ({ status: 'ready', entries, truncated: false });

/** plans (open) > [empty (open) > its "empty" row, a.pdf], closed, notes */
const { rows, positions } = flattenExplorerRows(
  '/',
  {
    '/': ready(entry('plans', 'folder'), entry('closed', 'folder'), entry('notes', 'file')),
    plans: ready(entry('empty', 'folder'), entry('a.pdf', 'file')),
    empty: ready(),
  },
  { plans: true, empty: true },
  null,
);
const positionOf = (path: string | null) => positions.get(path ?? '') ?? -1;

test.each([
  ['linux', 'ArrowDown', null, 'select plans'],
  ['linux', 'ArrowUp', null, 'select notes'],
  // The keys skip the row that says that a folder is empty.
  ['linux', 'ArrowDown', 'empty', 'select a.pdf'],
  ['linux', 'ArrowUp', 'a.pdf', 'select empty'],
  ['linux', 'ArrowRight', 'closed', 'expand closed'],
  ['linux', 'ArrowRight', 'plans', 'select empty'],
  ['linux', 'ArrowRight', 'empty', null],
  ['linux', 'ArrowLeft', 'plans', 'collapse plans'],
  ['linux', 'ArrowLeft', 'a.pdf', 'select plans'],
  ['linux', 'ArrowLeft', 'notes', null],
  ['linux', 'End', 'plans', 'select notes'],
  ['linux', 'PageDown', 'plans', 'select a.pdf'],
  ['linux', 'PageDown', 'closed', 'select notes'],
  ['linux', 'PageUp', 'closed', 'select empty'],
  ['linux', 'Enter', 'a.pdf', 'open a.pdf'],
  ['darwin', 'Enter', 'a.pdf', 'rename a.pdf'],
  ['darwin', '⌘ArrowDown', 'a.pdf', 'open a.pdf'],
  ['linux', 'F2', 'plans', 'rename plans'],
  ['linux', 'F2', null, null],
  ['linux', 'Delete', 'plans', 'trash plans'],
  ['linux', 'Backspace', 'plans', null],
  ['darwin', '⌘Backspace', 'plans', 'trash plans'],
])('%s: %s on %s: %s', (platform, keys, selected, expected) => {
  const key = keys.replace('⌘', '');
  const step = treeStep(
    { key, metaKey: key !== keys, ctrlKey: false },
    rows,
    positionOf(selected),
    3,
    platform,
  );
  const path = step?.kind === 'open' ? step.entry.path : step?.path;
  expect(step && `${step.kind} ${path}`).toBe(expected);
});

test.each([
  ['plans', 'closed'],
  ['empty', 'a.pdf'],
  ['a.pdf', 'closed'],
  ['notes', 'closed'],
])('after deleting %s, %s is selected', (gone, neighbour) => {
  expect(neighbourOf(rows, positionOf(gone))).toBe(neighbour);
});
