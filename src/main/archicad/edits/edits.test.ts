import { afterEach, expect, test, vi } from 'vitest';
import type { ArchicadOp } from '../../../shared/cad/archicad/operations';
import { partGuid } from '../../../simulators/archicad/seed';
import { AgentWork } from '../../cad/AgentWork';
import { tapirCall } from '../bridge';
import { door, type OpenProject, openForEditing, wall } from './simulated/openForEditing';
import { contentOf } from './simulated/undoAndRedo';

const id = wall('IW-02');
const other = wall('IW-03');
const column = partGuid('column', 'C-01');
const move = (...ids: string[]): ArchicadOp => ({ op: 'ac.move', ids, by: [1, 0, 0] });
const copy = (...ids: string[]): ArchicadOp => ({ op: 'ac.multiply', ids, count: 1, by: [0, 9, 0] });

afterEach(() => void vi.useRealTimers());

const makeEdit = ({ edits, file }: OpenProject, revision: string | null, ...operations: ArchicadOp[]) =>
  edits.runArchicadOps(file, { key: 'k', label: 'Move', expected: { revision }, operations });

test('an edit that can’t be made explains what to do', async () => {
  const project = await openForEditing();
  const { archicad, edits, file } = project;
  const isBusy = vi.spyOn(AgentWork.prototype, 'isBusy').mockResolvedValueOnce(true);
  expect(await project.edit(move(id))).toEqual({
    status: 'busy',
    message: 'Dolva is working in this project: the edit waits until it finishes.',
  });
  isBusy.mockRestore();

  archicad.act('dialog', { title: 'Save As' });
  expect(await project.edit(move(id))).toMatchObject({ status: 'dialog', message: /answer it in Archicad/ });
  archicad.act('dialog', { title: null });
  // The dialog opens only after the project was checked.
  archicad.act('fail', { command: 'MoveElements', code: 4001, message: 'modal dialog' });
  expect(await project.edit(move(id))).toMatchObject({ status: 'dialog' });
  archicad.act('fail', { command: 'MoveElements', code: 7, message: 'The layer is locked' });
  expect(await project.edit(move(id))).toMatchObject({
    status: 'failed',
    code: 'command_failed',
    message: 'MoveElements: The layer is locked',
  });
  expect(await edits.runArchicadOps(file, {} as never)).toMatchObject({ code: 'bad_request' });
  const paint = { op: 'ac.paint', ids: [id] } as unknown as ArchicadOp;
  expect(await project.edit(paint)).toMatchObject({ message: 'Dolva does not support the edit “ac.paint”.' });

  archicad.act('close');
  expect(await project.edit(move(id))).toEqual({
    status: 'offline',
    message: 'The project is not open in Archicad.',
  });
  expect(edits.archicadUndoStateOf(file).canUndo).toBe(false);
});

test('the completed part of an edit that was refused halfway can be undone', async () => {
  const project = await openForEditing();
  const { house } = project.archicad;
  const before = contentOf(house, new Set());
  const turn: ArchicadOp = { op: 'ac.rotate', ids: [other], origin: [0, 0], angle: 1 };
  project.archicad.act('fail', { command: 'RotateElements', code: 7, message: 'The layer is locked' });
  expect(await project.edit(move(id), turn, copy(id))).toMatchObject({
    status: 'ok',
    result: { ids: [id], created: [], failed: [{ id: other, message: /layer is locked/ }, { id }] },
  });
  expect(await project.undo()).toMatchObject({ status: 'ok' });
  expect(contentOf(house, new Set())).toEqual(before);
  expect(await project.redo()).toMatchObject({ status: 'ok', result: { ids: [id], failed: [] } });
});

test.each([
  ['cut', 'failed', 'The connection to Archicad was interrupted. Nothing was changed: try again.'],
  ['lose', 'unknown', /^Edit 1: The connection to Archicad was interrupted. One element has already changed/],
])('determines the outcome of an edit without a response (%s)', async (way, status, message) => {
  const project = await openForEditing();
  project.archicad.act(way, { command: 'MoveElements' });
  expect(await project.edit(move(column))).toMatchObject({ status, message });
});

test('refuses only edits of elements that someone else has changed', async () => {
  const project = await openForEditing();
  const { archicad, journal } = project;
  const { revision, session } = journal.revision();
  archicad.act('move', { ids: ['IW-02'], by: [0, 1] });
  await vi.waitFor(() => expect(journal.revision().revision).not.toBe(revision));
  expect(await makeEdit(project, revision, move(id))).toMatchObject({
    status: 'stale',
    message: 'These elements changed in Archicad since the editor last read them.',
    expected: revision,
    ids: [id],
  });
  // Changes made by the editor itself don't count.
  for (let round = 0; round < 2; round += 1) {
    expect(await makeEdit(project, revision, move(other))).toMatchObject({ status: 'ok' });
  }
  expect(await makeEdit(project, null, move(id))).toMatchObject({ status: 'ok' });
  for (const earlier of ['12345678.1.00000000', `${session?.slice(0, 8)}.x.0`]) {
    expect(await makeEdit(project, earlier, move(id))).toMatchObject({ status: 'stale', ids: [] });
  }
});

test('doesn’t delete a window that someone has put into a wall since the user saw it', async () => {
  const project = await openForEditing();
  const { archicad, journal } = project;
  const { revision } = journal.revision();
  archicad.act('draw', { type: 'Window', ownerElementId: { guid: other }, centerOffset: 1 });
  const window = [...archicad.house.elements.keys()].at(-1);
  await vi.waitFor(() => expect(journal.revision().revision).not.toBe(revision));
  const remove: ArchicadOp = { op: 'ac.delete', ids: [other] };
  expect(await makeEdit(project, revision, remove)).toMatchObject({ status: 'stale', ids: [window] });
  expect(await makeEdit(project, journal.revision().revision, remove)).toMatchObject({ status: 'ok' });
});

test('asks before an undo or redo overwrites someone else’s change, however soon that was made', async () => {
  const project = await openForEditing();
  const { archicad, journal, edits, file } = project;
  const someone = async (action: string, parameters = {}) => {
    const { counter } = journal.revision();
    archicad.act(action, parameters);
    await vi.waitFor(() => expect(journal.revision().counter).not.toBe(counter), { interval: 1 });
  };
  await project.edit(move(id));
  await someone('undo');
  expect(await project.undo()).toMatchObject({
    status: 'changed',
    message: 'The elements of “Edit 1” changed in Archicad since. Undoing it now overwrites that change.',
    undo: { canUndo: true, undoChanged: true },
  });
  expect(await project.undo(true)).toMatchObject({ result: { undo: { canUndo: false, canRedo: true } } });
  await someone('move', { ids: ['IW-02'], by: [0, 1] });
  expect(await project.redo()).toMatchObject({ status: 'changed', message: /^The elements of “Edit 1”/ });
  expect(await project.redo(true)).toMatchObject({ status: 'ok' });
  await someone('move', { ids: ['IW-03'], by: [0, 1] });
  expect(edits.archicadUndoStateOf(file).undoChanged).toBe(false);
});

test('undo doesn’t mistake an edit that can’t be undone for someone else’s change', async () => {
  const project = await openForEditing();
  await project.edit(move(id));
  await project.edit(move(id), { op: 'ac.delete', ids: [door('D-02')] });
  expect(await project.undo()).toMatchObject({ status: 'not_undoable' });
  expect(await project.undo()).toMatchObject({ status: 'ok' });
});

test.each([
  ['fail', 'failed'],
  ['cut', 'unknown'],
])('an edit that didn’t happen isn’t credited with someone else’s change (%s)', async (way, status) => {
  const project = await openForEditing();
  const { archicad } = project;
  await project.edit(move(id));
  vi.useFakeTimers({ toFake: ['Date'], now: Date.now() + 6000 });
  archicad.act(way, { command: 'MoveElements', code: 7 });
  archicad.act('move', { ids: ['IW-02'], by: [0, 1] });
  expect(await project.edit(move(id))).toMatchObject({ status });
  expect(await project.undo()).toMatchObject({ status: 'changed', undo: { undoLabel: 'Edit 1' } });
});

test('an edit that was refused in part isn’t credited with someone else’s change of a refused element', async () => {
  const project = await openForEditing();
  const { archicad, journal } = project;
  await journal.check('read');
  const { revision } = journal.revision();
  archicad.act('refuse', { ids: ['IW-03'], message: 'It is reserved' });
  archicad.act('move', { ids: ['IW-03'], by: [0, 1] });
  expect(await project.edit(move(id, other))).toMatchObject({
    result: { ids: [id], failed: [{ id: other }] },
  });
  expect(await makeEdit(project, revision, move(id, other))).toMatchObject({ status: 'stale', ids: [other] });
});

test('a step that can’t be undone is reported once, and then discarded', async () => {
  const project = await openForEditing();
  expect(await project.undo()).toMatchObject({ status: 'not_undoable', message: 'Nothing to undo.' });
  expect(await project.redo()).toMatchObject({ status: 'not_undoable', message: 'Nothing to redo.' });
  await project.edit(move(id));
  const deleted = await project.edit({ op: 'ac.delete', ids: [door('D-02')] });
  expect(deleted).toMatchObject({ result: { undo: { canUndo: true, undoBlocked: true } } });
  expect(await project.undo()).toMatchObject({
    status: 'not_undoable',
    message: /^Dolva cannot undo “Edit 2”. Archicad's own Undo \(.*Z in Archicad\) can.$/,
    undo: { undoLabel: 'Edit 1', undoBlocked: false },
  });
  expect(await project.undo()).toMatchObject({ status: 'ok' });
});

test('an undo that Archicad has refused can be repeated once, and is then discarded', async () => {
  const project = await openForEditing();
  const refuse = (message: string | null) => project.archicad.act('refuse', { ids: ['IW-02'], message });
  const refused = { status: 'rejected', failed: [{ id, message: 'The layer is locked' }] };
  await project.edit(move(column));
  await project.edit(move(id));
  refuse('The layer is locked');
  expect(await project.undo()).toMatchObject(refused);
  refuse(null);
  expect(await project.undo()).toMatchObject({ status: 'ok' });
  expect(await project.redo()).toMatchObject({ status: 'ok' });

  refuse('The layer is locked');
  expect(await project.undo()).toMatchObject(refused);
  expect(await project.undo()).toMatchObject({
    status: 'not_undoable',
    message: 'Dolva cannot undo “Edit 2”: Archicad has refused it twice.',
  });
  expect(await project.undo()).toMatchObject({ status: 'ok', result: { ids: [column] } });
});

test('redone steps find recreated elements under their new ids', async () => {
  const project = await openForEditing();
  const { house } = project.archicad;
  const known = new Set(house.elements.keys());
  const made = await project.edit(copy(id, other));
  const created = made.status === 'ok' ? made.result.created : [];
  await project.edit(move(...created));
  await project.edit({
    op: 'ac.mirror',
    ids: created.slice(1),
    axis: [
      [0, 0],
      [1, 2],
    ],
  });
  const after = contentOf(house, known);
  for (let step = 0; step < 3; step += 1) await project.undo();
  for (let step = 0; step < 3; step += 1) expect(await project.redo()).toMatchObject({ status: 'ok' });
  expect(contentOf(house, known)).toEqual(after);

  for (let step = 0; step < 3; step += 1) await project.undo();
  project.archicad.act('refuse', { ids: ['IW-03'], message: 'It is hidden' });
  expect(await project.redo()).toMatchObject({ result: { failed: [{ id: other }] } });
  for (const label of ['Edit 2', 'Edit 3']) {
    expect(await project.redo()).toMatchObject({
      status: 'not_undoable',
      message: `Dolva cannot redo “${label}”: an element it changes was not made again.`,
    });
  }
});

test('a redo also finds copies that Archicad doesn’t report', async () => {
  const project = await openForEditing();
  const { house } = project.archicad;
  const known = new Set(house.elements.keys());
  const axis = [
    [0, 20],
    [1, 20],
  ] as const;
  // One wall has doors, which are copied with it.
  const made = await project.edit({ op: 'ac.mirror', ids: [wall('IW-01'), other], axis, copy: true });
  const created = made.status === 'ok' ? made.result.created : [];
  const moved = created.filter((guid) => house.elements.get(guid)?.id === 'IW-01');
  await project.edit(move(...moved));
  const after = contentOf(house, known);
  for (let round = 0; round < 2; round += 1) {
    for (let step = 0; step < 2; step += 1) await project.undo();
    for (let step = 0; step < 2; step += 1) expect(await project.redo()).toMatchObject({ status: 'ok' });
    expect(contentOf(house, known)).toEqual(after);
  }
});

test('a redo also finds doors that were copied with their wall', async () => {
  const project = await openForEditing();
  const { house } = project.archicad;
  const known = new Set(house.elements.keys());
  await project.edit(copy(wall('IW-01'), other));
  const copied = [...house.elements.values()].filter(({ guid, type }) => type === 'Door' && !known.has(guid));
  const ids = [copied[1]?.guid ?? '', door('D-02')];
  await project.edit({ op: 'ac.modify', elementType: 'Door', ids, fields: { width: 1.3 } });
  const after = contentOf(house, known);
  for (let round = 0; round < 2; round += 1) {
    for (let step = 0; step < 2; step += 1) await project.undo();
    for (let step = 0; step < 2; step += 1) expect(await project.redo()).toMatchObject({ status: 'ok' });
    expect(contentOf(house, known)).toEqual(after);
  }
});

test('the history contains up to fifty steps of one session', async () => {
  const project = await openForEditing();
  const { archicad, journal, edits, file } = project;
  for (let step = 0; step < 51; step += 1) await project.edit(move(id));
  for (let step = 0; step < 50; step += 1) expect(await project.undo()).toMatchObject({ status: 'ok' });
  expect(await project.undo()).toMatchObject({ message: 'Nothing to undo.' });
  await project.edit(move(other));
  expect(edits.archicadUndoStateOf(file)).toMatchObject({ canUndo: true, canRedo: false });
  const { session } = journal.revision();
  archicad.act('open', { path: file });
  await vi.waitFor(() => expect(journal.revision().session).not.toBe(session));
  await vi.waitFor(() => expect(journal.status().tracking).toBe(true));
  expect(await project.undo()).toMatchObject({ message: 'Nothing to undo.' });
});

test('concurrent edits and undos run one after the other', async () => {
  const project = await openForEditing();
  const { house } = project.archicad;
  const before = contentOf(house, new Set());
  const asked = [project.edit(move(id)), project.edit(move(id)), project.undo(), project.undo()];
  for (const outcome of await Promise.all(asked)) expect(outcome).toMatchObject({ status: 'ok' });
  expect(contentOf(house, new Set())).toEqual(before);
});

test('a failed edit leaves no favorites for undo behind, and redos don’t confuse their favorites', async () => {
  const project = await openForEditing();
  const { archicad } = project;
  const { port, house } = archicad;
  const objects = [...house.elements.values()].filter(({ type }) => type === 'Object').slice(0, 2);
  const [first = '', second = ''] = objects.map(({ guid }) => guid);
  const change = (...ids: string[]): ArchicadOp => ({ op: 'ac.libPart', ids, libraryPart: 'Chair' });
  const kept = async () => {
    const { favorites } = await tapirCall(port, 'GetFavoritesByType', { elementType: 'Object' });
    return (favorites as string[]).filter((name) => name.startsWith('Dolva undo'));
  };
  const before = contentOf(house, new Set(house.elements.keys()));

  archicad.act('fail', { command: 'ChangeLibraryPartOfElements' });
  expect(await project.edit(change(first))).toMatchObject({ status: 'failed' });
  expect(await kept()).toHaveLength(1);
  await project.edit(change(first));
  await project.edit(change(second));
  expect(await kept()).toHaveLength(2);
  for (let round = 0; round < 3; round += 1) {
    for (const step of [project.undo, project.undo]) expect(await step()).toMatchObject({ status: 'ok' });
    expect(contentOf(house, new Set(house.elements.keys()))).toEqual(before);
    for (const step of [project.redo, project.redo]) expect(await step()).toMatchObject({ status: 'ok' });
  }
  await project.undo();
  await project.undo();
  await project.edit(move(id));
  expect(await kept()).toEqual([]);
});

test('a partly refused edit can be undone', async () => {
  const project = await openForEditing();
  const { archicad, noteArchicadStoriesEdited, file } = project;
  const { house } = archicad;
  const stories = house.stories.map(({ index, name, level, dispOnSections }) => ({
    index,
    name: `${name}!`,
    level,
    dispOnSections,
  }));
  archicad.act('refuse', { ids: ['IW-02'], message: 'It is hidden' });
  const names = () => house.stories.map(({ name }) => name);
  const before = names();
  expect(await project.edit({ op: 'ac.stories', stories }, move(id))).toMatchObject({
    status: 'ok',
    result: { failed: [{ id }], undo: { canUndo: true } },
  });
  expect(await project.undo()).toMatchObject({ status: 'ok' });
  expect(names()).toEqual(before);
  expect(noteArchicadStoriesEdited.mock.calls).toEqual([[file], [file]]);
});
