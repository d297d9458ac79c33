import { expect, test } from 'vitest';
import { partGuid } from '../../../../simulators/archicad/seed';
import type { Point } from '../../../../simulators/geometry/points';
import { tapirCall } from '../../bridge';
import { door, type OpenProject, openForEditing, wall } from '../simulated/openForEditing';
import { testUndoAndRedo } from '../simulated/undoAndRedo';

const ids = [wall('IW-02')];
const origin = [1, 2] as const;

testUndoAndRedo({
  'a move': [{ op: 'ac.move', ids, by: [1, 0.5, 0] }],
  'a copy by moving': [{ op: 'ac.move', ids, by: [0, 5, 0], copy: true }],
  'a rotation': [{ op: 'ac.rotate', ids, origin, angle: 0.4 }],
  'a rotated copy': [{ op: 'ac.rotate', ids, origin, angle: 0.4, copy: true }],
  'a mirroring': [{ op: 'ac.mirror', ids, axis: [origin, [4, 3]] }],
  'a door mirrored over an oblique axis': [
    {
      op: 'ac.mirror',
      ids: [door('D-02')],
      axis: [
        [5, 3],
        [5.4, 4],
      ],
    },
  ],
  'a mirrored copy': [{ op: 'ac.mirror', ids, axis: [origin, [4, 3]], copy: true }],
  'a row of copies': [{ op: 'ac.multiply', ids, count: 3, by: [0, 4, 0], distribute: true }],
  'a paste': [{ op: 'ac.paste', ids, by: [0, 4, 0], floorIndex: 1 }],
  'several at once': [
    { op: 'ac.move', ids, by: [1, 0, 0] },
    { op: 'ac.rotate', ids, origin, angle: 1 },
  ],
});

const sentTo = ({ archicad }: OpenProject, command: string) =>
  archicad.requests.filter((request) => request.command === command).map(({ parameters }) => parameters);

test('a door moves with its wall and has the same result', async () => {
  const project = await openForEditing();
  const both = [door('D-02'), wall('IW-02')];
  expect(await project.edit({ op: 'ac.move', ids: both, by: [1, 0, 0] })).toMatchObject({
    result: { ids: expect.arrayContaining([door('D-02'), wall('IW-02')]) },
  });
  expect(sentTo(project, 'MoveElements')).toMatchObject([
    { elementsWithMoveVectors: [{ elementId: { guid: wall('IW-02') } }] },
  ]);
  project.archicad.act('refuse', { ids: ['IW-02'], message: 'It is hidden' });
  expect(await project.edit({ op: 'ac.move', ids: both, by: [1, 0, 0] })).toMatchObject({
    status: 'rejected',
    message: 'It is hidden',
    failed: [{ id: wall('IW-02') }, { id: door('D-02'), message: 'It is hidden' }],
  });
});

test('a group moves once, and its copy can be undone', async () => {
  const project = await openForEditing();
  const members = [wall('IW-02'), wall('IW-03')];
  const elements = members.map((guid) => ({ elementId: { guid } }));
  const { port, house } = project.archicad;
  await tapirCall(port, 'CreateGroups', { elementGroups: [{ elements }] });
  await project.journal.check('read');
  const begin = () => house.elements.get(members[1] ?? '')?.details.begCoordinate;
  const before = begin() as { readonly x: number };
  await project.edit({ op: 'ac.move', ids: members, by: [1, 0, 0] });
  expect(begin()).toMatchObject({ x: before.x + 1 });

  const count = house.elements.size;
  const copied = await project.edit({ op: 'ac.multiply', ids: members, count: 1, by: [0, 9, 0] });
  expect(copied).toMatchObject({ result: { failed: [], ids: expect.arrayContaining(members) } });
  expect(house.elements.size).toBeGreaterThan(count + 1);
  expect(await project.undo()).toMatchObject({ status: 'ok' });
  expect(house.elements.size).toBe(count);

  await tapirCall(port, 'SetSuspendGroupsMode', { suspendGroups: true });
  await project.edit({ op: 'ac.move', ids: members, by: [-1, 0, 0] });
  expect(begin()).toEqual(before);
});

test('doesn’t move a group whose members can’t be read', async () => {
  const { archicad, journal, edit } = await openForEditing();
  const members = [wall('IW-02'), wall('IW-03')];
  const elementGroups = [{ elements: members.map((guid) => ({ elementId: { guid } })) }];
  await tapirCall(archicad.port, 'CreateGroups', { elementGroups });
  await journal.check('read');
  const before = members.map((id) => archicad.house.elements.get(id));
  for (const command of ['GetDetailsOfElements', 'GetSuspendGroupsMode', 'GetGroupsOfElements']) {
    archicad.act('cut', { command });
    expect(await edit({ op: 'ac.move', ids: members, by: [1, 0, 0] })).toEqual({
      status: 'offline',
      message: 'The connection to Archicad was interrupted.',
    });
  }
  expect(members.map((id) => archicad.house.elements.get(id))).toEqual(before);
});

test('doesn’t rotate or mirror a door out of its wall', async () => {
  const project = await openForEditing();
  const id = door('D-02');
  const host = project.archicad.house.elements.get(wall('IW-02'));
  const { begCoordinate: a, endCoordinate: b } = (host?.details ?? {}) as Record<string, Point>;
  if (!a || !b) throw new Error('the wall has no ends');
  const along = [
    [a.x, a.y],
    [b.x, b.y],
  ] as const;
  const middle = [(a.x + b.x) / 2, (a.y + b.y) / 2] as const;
  const across = [middle, [middle[0] + b.y - a.y, middle[1] + a.x - b.x]] as const;
  const mirror = (axis: typeof along | typeof across, copy = false) =>
    project.edit({ op: 'ac.mirror', ids: [id], axis, copy });
  expect(await mirror(along)).toMatchObject({ status: 'rejected', message: /lands off the wall/ });
  expect(await mirror(across, true)).toMatchObject({ status: 'rejected', message: /on its own/ });
  expect(await mirror(across)).toMatchObject({ status: 'ok' });
  const rotation = { origin, angle: 1 };
  expect(
    await project.edit({ op: 'ac.multiply', ids: [id, wall('IW-03')], count: 1, rotation }),
  ).toMatchObject({
    result: { created: [expect.any(String)], ids: [wall('IW-03')], failed: [{ id, message: /in place/ }] },
  });
});

test('undo moves back only the elements that were moved', async () => {
  const project = await openForEditing();
  const all = [wall('IW-02'), wall('IW-03'), partGuid('wall', 'AW-01')];
  project.archicad.act('refuse', { ids: ['IW-03'], message: 'It is hidden' });
  const moved = await project.edit({ op: 'ac.move', ids: all, by: [1, 0, 0] });
  expect(moved).toMatchObject({ status: 'ok', result: { failed: [{ id: all[1] }] } });
  project.archicad.act('refuse', { ids: ['IW-03'], message: null });
  expect(await project.undo()).toMatchObject({ result: { ids: [all[0], all[2]] } });
});

test('doesn’t refuse a door that moves with its wall', async () => {
  const { archicad, edit } = await openForEditing();
  archicad.act('refuse', { ids: ['IW-03'], message: 'It is hidden' });
  expect(await edit({ op: 'ac.delete', ids: [wall('IW-02'), door('D-02'), wall('IW-03')] })).toMatchObject({
    status: 'ok',
    result: { ids: [wall('IW-02'), door('D-02')], failed: [{ id: wall('IW-03'), message: 'It is hidden' }] },
  });
});
