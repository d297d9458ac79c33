import { expect, test } from 'vitest';
import type { ArchicadJournalLine } from '../../../../shared/cad/archicad/link';
import { mergeHistoryLines } from './historyRows';

type Line = Partial<ArchicadJournalLine> & { readonly at: number };

const merged = (...lines: readonly Line[]) =>
  mergeHistoryLines(
    lines.map(({ at, ...line }) => ({
      t: new Date(at * 1000).toISOString(),
      writer: 'desktop',
      source: 'editor',
      kind: 'change',
      ids: ['wall'],
      ...line,
    })),
  ).map(({ t }) => Date.parse(t) / 1000);

test('changes of the same elements from the same source are merged into one line per 15 seconds', () => {
  expect(merged({ at: 0 }, { at: 10 }, { at: 14 }, { at: 20 }, { at: 40 })).toEqual([0, 20, 40]);
  const both = { at: 0, ids: ['wall', 'door'] };
  expect(merged(both, { at: 5 }, { at: 6, ids: ['slab'] }, { at: 7, source: 'archicad' })).toEqual([0, 6, 7]);
});

test('edits with different labels have separate lines, and so does an undo', () => {
  const [drag, turn, undo] = ['Drag', 'Rotate', 'Undo: Rotate'].map((label) => ({ label }));
  expect(merged({ at: 0, ...drag }, { at: 1 }, { at: 3, ...turn }, { at: 5, ...undo })).toEqual([0, 3, 5]);
});

test("entries written by the agent's script are shown only if Dolva did not record the change, or if it failed", () => {
  const recorded = { at: 0, source: 'agent' };
  const fromScript = { source: 'agent', writer: 'script' };
  expect(merged(recorded, { at: 10, ...fromScript }, { at: 11, ...fromScript, result: 'failed' })).toEqual([
    0, 11,
  ]);
  expect(merged(recorded, { at: 15, ...fromScript }, { at: 5, ...fromScript, ids: ['slab'] })).toEqual([
    0, 15, 5,
  ]);
});

test('changes without elements are omitted, but the opening of the project is shown', () => {
  expect(merged({ at: 0, ids: [] }, { at: 1, kind: 'opened', ids: [] })).toEqual([1]);
});
