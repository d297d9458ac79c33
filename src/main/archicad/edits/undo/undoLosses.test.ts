import { afterEach, expect, test, vi } from 'vitest';
import type { ArchicadOp } from '../../../../shared/cad/archicad/operations';
import { partGuid } from '../../../../simulators/archicad/seed';
import { guidOf, recordsOf } from '../../../../simulators/archicad/values';
import { tapirCall } from '../../bridge';
import { type OpenProject, openForEditing, wall } from '../simulated/openForEditing';

afterEach(() => void vi.useRealTimers());

const copyOf = (id: string): ArchicadOp => ({ op: 'ac.multiply', ids: [id], count: 1, by: [0, 20, 0] });

async function make(project: OpenProject, op: ArchicadOp): Promise<string> {
  const made = await project.edit(op);
  return made.status === 'ok' ? (made.result.created[0] ?? '') : '';
}

const hang = ({ archicad }: OpenProject, type: string, owner: string) =>
  archicad.act('draw', {
    type,
    ownerElementId: { guid: owner },
    centerOffset: 1,
    basePoint: { x: 1, y: 21 },
  });

async function lastOption({ archicad }: OpenProject) {
  const { designOptions } = await tapirCall(archicad.port, 'GetDesignOptions');
  return { designOptionId: { guid: guidOf(recordsOf(designOptions).at(-1)?.designOptionId) } };
}

/** What a colleague does between an edit and its undo, and how the undo must respond. */
const cases: Readonly<
  Record<
    string,
    {
      readonly edit: (project: OpenProject) => Promise<unknown>;
      readonly colleague: (project: OpenProject) => unknown;
      readonly answer: object;
    }
  >
> = {
  'a window in a new wall': {
    edit: (project) => make(project, copyOf(wall('IW-02'))),
    colleague: (project) => hang(project, 'Window', lastWith(project, 'Wall')),
    answer: { status: 'changed', message: /also deletes a door, window or skylight/ },
  },
  'a skylight in a new roof': {
    edit: (project) => make(project, copyOf(partGuid('roof', 'RF-01'))),
    colleague: (project) => hang(project, 'Skylight', lastWith(project, 'Roof')),
    answer: { status: 'changed', message: /also deletes a door, window or skylight/ },
  },
  'a wall in a new design option': {
    edit: (project) => project.edit({ op: 'ac.option.create', set: 'Terrace', name: 'Pergola', code: 'P' }),
    async colleague(project) {
      const elementDesignOptionPairs = [
        { elementId: { guid: wall('AW-01') }, ...(await lastOption(project)) },
      ];
      await tapirCall(project.archicad.port, 'MoveElementsToDesignOptions', { elementDesignOptionPairs });
    },
    answer: { status: 'not_undoable', message: /“Edit 1”: the design option contains elements now/ },
  },
  'an option in a new set': {
    edit: (project) => project.edit({ op: 'ac.option.setCreate', name: 'Carport' }),
    colleague: ({ archicad }) =>
      tapirCall(archicad.port, 'CreateDesignOptions', {
        designOptions: [{ name: 'Wood', id: 'W', ownerSetName: 'Carport' }],
      }),
    answer: { status: 'not_undoable', message: /the set contains design options now/ },
  },
  'a line on a copied worksheet': {
    edit: (project) =>
      project.edit({
        op: 'ac.worksheet.duplicate',
        sourceId: project.archicad.house.databases.find(({ type }) => type === 'Worksheet')?.guid ?? '',
        name: 'Copy',
        referenceId: 'WS-09',
      }),
    colleague({ archicad }) {
      const copy = archicad.house.databases.find(({ referenceId }) => referenceId === 'WS-09');
      archicad.house.window = { type: 'Worksheet', database: copy?.guid ?? '' };
      archicad.act('draw', { type: 'Line', begCoordinate: { x: 0, y: 0 }, endCoordinate: { x: 1, y: 0 } });
      archicad.act('window', { type: 'FloorPlan' });
    },
    answer: { status: 'not_undoable', message: /somebody has drawn on the worksheet since/ },
  },
  'values of a new property': {
    edit: (project) =>
      project.edit({ op: 'ac.prop.create', name: 'Price', type: 'number', group: 'Planning' }),
    // Archicad can't report whether elements have values, so the undo always asks.
    colleague: () => {},
    answer: { status: 'changed', message: /^Undoing “Edit 1” deletes the property with all values/ },
  },
};

const lastWith = ({ archicad }: OpenProject, type: string): string =>
  [...archicad.house.elements.values()].findLast((element) => element.type === type)?.guid ?? '';

test.each(Object.entries(cases))('an undo keeps %s until the user agrees', async (_name, row) => {
  const project = await openForEditing();
  expect(await row.edit(project)).toBeTruthy();
  await row.colleague(project);
  const before = project.archicad.house.elements.size;
  expect(await project.undo()).toMatchObject(row.answer);
  expect(project.archicad.house.elements.size).toBe(before);
  const next = await project.undo(true);
  expect(next).toMatchObject(
    'status' in row.answer && row.answer.status === 'changed' ? { status: 'ok' } : {},
  );
});

test('undo asks if Archicad can’t report whether a wall has windows', async () => {
  const project = await openForEditing();
  await make(project, copyOf(wall('IW-02')));
  project.archicad.act('fail', { command: 'GetConnectedElements', code: 7 });
  expect(await project.undo()).toMatchObject({
    status: 'changed',
    message: /^Undoing “Edit 1” may also delete what others have added since/,
  });
  expect(await project.undo()).toMatchObject({ status: 'ok' });
});

test('undo asks about nothing that the user has made alone', async () => {
  const project = await openForEditing();
  const made = await make(project, copyOf(wall('IW-01')));
  expect(made).not.toBe('');
  expect(await project.undo()).toMatchObject({ status: 'ok' });
  await project.edit({ op: 'ac.worksheet.create', name: 'Sketch', referenceId: 'WS-09' });
  expect(await project.undo()).toMatchObject({ status: 'ok' });
});

test('an agreement to undo counts only for the step that the question named', async () => {
  const project = await openForEditing();
  const { archicad, edits, file, journal } = project;
  const move: ArchicadOp = { op: 'ac.move', ids: [wall('IW-02')], by: [1, 0, 0] };
  await project.edit(move);
  await project.edit(move);
  // The journal attributes changes of the same element to the edit for some seconds.
  vi.useFakeTimers({ toFake: ['Date'], now: Date.now() + 6000 });
  archicad.act('move', { ids: ['IW-02'], by: [0, 1] });
  await journal.check('read');
  const { undoKey } = edits.archicadUndoStateOf(file);
  expect(await project.undo()).toMatchObject({ status: 'changed' });
  expect(await project.undo(true, undoKey ?? '')).toMatchObject({ status: 'ok' });
  // Another window shows the same question.
  expect(await project.undo(true, undoKey ?? '')).toMatchObject({
    status: 'changed',
    message: /The next step to undo is “Edit 1”/,
  });
  // A colleague changes the element again before the redo.
  vi.setSystemTime(Date.now() + 6000);
  archicad.act('move', { ids: ['IW-02'], by: [0, 1] });
  await journal.check('read');
  expect(await project.redo()).toMatchObject({
    status: 'changed',
    message: /^The elements of “Edit 2” changed/,
  });
  expect(await project.redo(true)).toMatchObject({ status: 'ok' });
});
