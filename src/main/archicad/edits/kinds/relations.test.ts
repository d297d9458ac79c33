import { expect, test, vi } from 'vitest';
import type { ArchicadOp, SolidLink } from '../../../../shared/cad/archicad/operations';
import { partGuid } from '../../../../simulators/archicad/seed';
import { tapirCall } from '../../bridge';
import { door, type OpenProject, openForEditing, wall } from '../simulated/openForEditing';
import { testUndoAndRedo } from '../simulated/undoAndRedo';

const ids = [wall('IW-01'), wall('IW-02')];
const roof = partGuid('roof', 'RF-01');
const otherRoof = partGuid('roof', 'RF-02');

/** Returns operations that are tested after earlier edits were made. */
const after =
  (earlier: readonly ArchicadOp[], ...operations: readonly ArchicadOp[]) =>
  async (project: OpenProject) => {
    expect(await project.edit(...earlier)).toMatchObject({ status: 'ok', result: { failed: [] } });
    return operations;
  };

const makeFavorite = async ({ archicad }: OpenProject, id: string, favorite: string) => {
  const favoritesFromElements = [{ elementId: { guid: id }, favorite }];
  await tapirCall(archicad.port, 'CreateFavoritesFromElements', { favoritesFromElements });
};

const favoritesOf = async ({ archicad }: OpenProject) =>
  (await tapirCall(archicad.port, 'GetFavoritesByType', { elementType: 'Wall' })).favorites;

const groupOf = ({ archicad }: OpenProject, id = ids[0]) =>
  archicad.house.elements.get(id ?? '')?.group ?? '';

const link = (operator: string, operation: string, skipHoles = false): SolidLink => ({
  target: ids[0] ?? '',
  operator,
  operation,
  skipHoles,
});
const subtraction = link(roof, 'Subtraction');

testUndoAndRedo({
  'a favorite': async (project) => {
    await makeFavorite(project, wall('AW-01'), 'Outer Wall');
    return [{ op: 'ac.favorite', ids, favorite: 'Outer Wall', keepFields: ['layerIndex'] }];
  },
  'a group': [{ op: 'ac.group', ids }],
  'the end of a group': async (project) => {
    await project.edit({ op: 'ac.group', ids });
    // The undo creates a new group with another id.
    return [{ op: 'ac.ungroup', groupIds: [groupOf(project)] }];
  },
  'a lock': [{ op: 'ac.lock', ids }],
  'the end of a lock': after([{ op: 'ac.lock', ids }], { op: 'ac.unlock', ids }),
  'a trim': after([{ op: 'ac.trim', ids, trimmer: otherRoof }], { op: 'ac.trim', ids, trimmer: roof }),
  'the end of some trims': after(
    [
      { op: 'ac.trim', ids, trimmer: roof, trimType: 'KeepOutside' },
      { op: 'ac.trim', ids, trimmer: otherRoof },
    ],
    { op: 'ac.untrim', pairs: ids.map((id) => ({ id: id, trimmer: roof })) },
  ),
  'the end of all trims': after(
    [
      { op: 'ac.trim', ids, trimmer: roof, trimType: 'KeepOutside' },
      { op: 'ac.trim', ids, trimmer: otherRoof },
    ],
    { op: 'ac.untrim', elements: ids },
  ),
  'links between solids, of which one was there': after([{ op: 'ac.solidLink', links: [subtraction] }], {
    op: 'ac.solidLink',
    links: [link(roof, 'Intersection', true), link(otherRoof, 'Addition')],
  }),
  'the end of a link between solids': after([{ op: 'ac.solidLink', links: [subtraction] }], {
    op: 'ac.solidUnlink',
    links: [subtraction],
  }),
});

test('a group that was dissolved and recreated can still be undone', async () => {
  const project = await openForEditing();
  await project.edit({ op: 'ac.group', ids });
  const group = groupOf(project);
  await project.edit({ op: 'ac.ungroup', groupIds: [group] });
  expect(await project.undo()).toMatchObject({ status: 'ok', result: { createdGroups: [groupOf(project)] } });
  expect(groupOf(project)).not.toBe(group);
  expect(await project.undo()).toMatchObject({ status: 'ok', result: { failed: [] } });
  expect(groupOf(project)).toBe('');
});

test('reports a refusal for each element', async () => {
  const project = await openForEditing();
  const { archicad, edit } = project;
  const [first = '', second = ''] = ids;
  archicad.act('reserve', { ids: ['IW-02'], by: 'Mara' });
  expect(await edit({ op: 'ac.reserve', ids })).toMatchObject({
    result: { ids: [first], failed: [{ id: second, message: 'Reserved by Mara' }], undo: { canUndo: false } },
  });
  expect(await edit({ op: 'ac.trim', ids, trimmer: roof })).toMatchObject({
    result: { ids: [first], failed: [{ id: second }] },
  });
  expect(await edit({ op: 'ac.group', ids })).toMatchObject({
    status: 'rejected',
    failed: ids.map((id) => ({ id, message: 'The element is reserved by Mara' })),
  });
  const message = 'Not trimmed by a roof or shell';
  const lone = wall('IW-03');
  expect(await edit({ op: 'ac.untrim', elements: [lone] })).toMatchObject({
    status: 'rejected',
    failed: [{ id: lone, message }],
  });
  expect(archicad.requests.map(({ command }) => command)).not.toContain('RemoveElementTrims');
  expect(await edit({ op: 'ac.merge', ids: [first, door('D-02')] })).toMatchObject({ status: 'failed' });
});

test('undo skips a refused link, even if another link of its element was created', async () => {
  const { edit, undo } = await openForEditing();
  const links = [subtraction, link(ids[0] ?? '', 'Subtraction')];
  expect(await edit({ op: 'ac.solidLink', links })).toMatchObject({ result: { failed: [{ id: ids[0] }] } });
  expect(await undo()).toMatchObject({ status: 'ok', result: { failed: [] } });
});

test('finds a trim that only the roof reports', async () => {
  const { edit, undo } = await openForEditing();
  const column = partGuid('column', 'C-01');
  await edit({ op: 'ac.trim', ids: [column], trimmer: roof });
  const untrim = { op: 'ac.untrim', elements: [column] } as const;
  expect(await edit(untrim)).toMatchObject({ status: 'ok', result: { ids: [column] } });
  expect(await undo()).toMatchObject({ status: 'ok', result: { ids: [column] } });
  expect(await undo()).toMatchObject({ status: 'ok', result: { ids: [column] } });
  expect(await edit(untrim)).toMatchObject({ status: 'rejected' });
});

test('deletes the favorites for undo after the last tab was closed, or at the next start', async () => {
  const project = await openForEditing();
  const names = () => favoritesOf(project);
  await makeFavorite(project, wall('AW-01'), 'Outer Wall');
  await makeFavorite(project, wall('AW-01'), 'Dolva undo 12345678 0.0');
  project.watch(true);
  await vi.waitFor(async () => expect(await names()).toEqual(['Outer Wall']));

  await project.edit({ op: 'ac.favorite', ids, favorite: 'Outer Wall' });
  // Another page begins to watch the project.
  project.watch(true);
  expect(await project.undo()).toMatchObject({ status: 'ok' });
  expect(await names()).toHaveLength(3);
  vi.useFakeTimers({ toFake: ['setTimeout'] });
  project.watch(false);
  vi.advanceTimersByTime(5000);
  vi.useRealTimers();
  await vi.waitFor(async () => expect(await names()).toEqual(['Outer Wall']));
});

test('deletes the favorites for undo once no step needs them', async () => {
  const project = await openForEditing();
  const { archicad, edit } = project;
  await makeFavorite(project, wall('AW-01'), 'Outer Wall');
  await edit({ op: 'ac.favorite', ids, favorite: 'Outer Wall' });
  expect(await favoritesOf(project)).toHaveLength(3);
  await project.undo();
  // This edit discards the step that could be redone, and the next edit deletes its favorites.
  await edit({ op: 'ac.lock', ids });
  await edit({ op: 'ac.unlock', ids });
  expect(await favoritesOf(project)).toEqual(['Outer Wall']);

  // Deleting a favorite that no longer exists is not a failure.
  const names = ['Outer Wall', 'Inner Wall'];
  expect(await edit({ op: 'ac.favorites.delete', names })).toMatchObject({
    result: { failed: [], undo: { undoBlocked: true } },
  });
  expect(await favoritesOf(project)).toEqual([]);
  archicad.act('fail', { command: 'DeleteFavorites', code: 4001, message: 'modal dialog' });
  expect(await edit({ op: 'ac.favorites.delete', names })).toMatchObject({ status: 'dialog' });
});

test('undo changes only the locks that the edit has changed', async () => {
  const project = await openForEditing();
  const { house } = project.archicad;
  const locked = () => ids.map((id) => house.elements.get(id)?.locked === true);
  const [first = ''] = ids;
  await tapirCall(project.archicad.port, 'LockElements', { elements: [{ elementId: { guid: first } }] });
  await project.edit({ op: 'ac.lock', ids });
  expect(locked()).toEqual([true, true]);
  expect(await project.undo()).toMatchObject({ status: 'ok' });
  expect(locked()).toEqual([true, false]);
  await project.edit({ op: 'ac.unlock', ids });
  expect(await project.undo()).toMatchObject({ status: 'ok' });
  expect(locked()).toEqual([true, false]);
  expect(await project.edit({ op: 'ac.lock', ids: [first] })).toMatchObject({
    result: { undo: { undoBlocked: true } },
  });
});
