import { expect, test } from 'vitest';
import type { RevitJournalLine } from '../../../../shared/cad/revit/link';
import type { RevitHistoryEntry } from '../editorTypes';
import { revitHistoryRows, undoableRow, withJournal } from './historyRows';

const entry = (at: number, changes: Partial<RevitHistoryEntry> = {}): RevitHistoryEntry => ({
  t: `2026-01-01T10:00:0${at}Z`,
  source: 'revit',
  kind: 'doc-changed',
  ids: [1],
  result: 'observed',
  ...changes,
});
const edit = { source: 'editor', kind: 'ops', result: 'applied' } as const;
const texts = (...entries: readonly RevitHistoryEntry[]) =>
  revitHistoryRows(entries).map(({ source, text }) => `${source}: ${text}`);

test("an edit and Revit's report of it share one row, and so do changes with the same source and revision", () => {
  expect(
    texts(
      entry(1, { source: 'agent', op: 'Paint', revision_after: 's.1' }),
      entry(2, { source: 'revit', op: 'Move', revision_after: 's.1' }),
      entry(3, { ...edit, label: 'Move 2 elements', ids: [1, 2], revision_after: 's.2' }),
      entry(4, { transactions: ['Modify'], revision_after: 's.2' }),
      entry(5, { source: 'agent', op: 'Tag', revision_after: 's.3' }),
      entry(6, { source: 'agent', transactions: ['Tag All'], revision_after: 's.3' }),
      entry(7, { ...edit, result: 'requested', label: 'Pin' }),
    ),
  ).toEqual(['agent: Tag All', 'editor: Move 2 elements', 'revit: Move', 'agent: Paint']);
});

test('steps named by Dolva in Revit are shown once with their original label, also when undone or redone', () => {
  const step = (at: number, kind: 'doc-changed' | 'undo' | 'redo', name: string) =>
    entry(at, { source: 'editor', kind, op: name, transactions: [name], revision_after: `s.${at}` });
  const remove = { ...edit, op: 'revit.delete', label: 'Delete 1 element' };
  const entries = [
    entry(1, { ...remove, result: 'failed' }),
    entry(2, { ...remove, revision_after: 's.2' }),
    step(2, 'doc-changed', 'Dolva: revit.delete'),
    entry(3, { source: 'editor', kind: 'undo', op: 'revit.undo', result: 'posted' }),
    step(3, 'undo', 'Dolva: revit.delete'),
    step(4, 'redo', 'Dolva: revit.delete'),
    step(5, 'doc-changed', 'Dolva: revit.update'),
    step(6, 'undo', 'Dolva: revit.update'),
    step(7, 'doc-changed', 'Rename'),
    step(8, 'undo', 'Rename'),
  ];
  expect(texts(...entries)).toEqual([
    'editor: Undo Rename',
    'editor: Rename',
    'editor: Undo Change 1 element',
    'editor: Change 1 element',
    'editor: Redo Delete 1 element',
    'editor: Undo Delete 1 element',
    'editor: Delete 1 element',
  ]);
  expect(undoableRow(revitHistoryRows(entries))?.text).toBe('Redo Delete 1 element');
});

test('undo and redo are shown in words, even if there was nothing to undo', () => {
  const step = { source: 'editor', ids: [] } as const;
  const rows = texts(
    entry(1, { ...step, kind: 'undo', op: 'revit.undo', result: 'failed' }),
    entry(2, { ...step, kind: 'redo', op: 'revit.redo', result: 'failed' }),
  );
  expect(rows).toEqual(['editor: Redo', 'editor: Undo']);
});

test('Undo applies to the latest change that succeeded', () => {
  const rows = revitHistoryRows([
    entry(1, { ...edit, label: 'Move' }),
    entry(2, { ...edit, label: 'Delete', result: 'failed' }),
    // The core and the page both record a failure.
    entry(2, { ...edit, label: 'Delete', result: 'failed' }),
    entry(3, { ...edit, kind: 'save', result: 'failed' }),
  ]);
  expect(rows.map(({ text }) => text)).toEqual(['Save', 'Delete', 'Move']);
  expect(undoableRow(rows)?.text).toBe('Move');
});

test('lines of the journal are merged with the entries of the tab, and damaged lines are skipped', () => {
  const own = [entry(2, { label: 'Ours' }), entry(4, { label: 'Known' })];
  const journal = [
    { ...entry(1), label: 'First' },
    { t: 'some day' },
    { t: '2026-01-01T10:00:03Z', kind: 'doc-saved' },
    { ...entry(4), label: 'Known' },
    // Scripts of the agent write to the journal as well, so its lines may be incomplete.
  ] as unknown as readonly RevitJournalLine[];
  expect(texts(...withJournal(journal, own))).toEqual([
    'revit: Known',
    'revit: Saved',
    'revit: Ours',
    'revit: First',
  ]);
});
