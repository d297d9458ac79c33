import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { ArchicadOp } from '../../../shared/cad/archicad/operations';
import { type OpenProject, openForEditing, wall } from './simulated/openForEditing';
import { inWorksheetWindow, onFloorPlanWindow } from './windows';

const move: ArchicadOp = { op: 'ac.move', ids: [wall('IW-02')], by: [1, 0, 0] };
let project: OpenProject;
let worksheet: string;

beforeEach(async () => {
  project = await openForEditing();
  const { databases } = project.archicad.house;
  worksheet = databases.find(({ type }) => type === 'Worksheet')?.guid ?? '';
});
afterEach(() => void vi.useRealTimers());

const inFront = () => project.archicad.house.window.type;
/** Returns the windows that Archicad was asked to activate. */
const shown = () =>
  project.archicad.requests
    .filter(({ command }) => command === 'ChangeWindow')
    .map(({ parameters }) => parameters);
const editWorksheet = () => {
  const request = {
    key: 'k',
    label: 'Move',
    expected: { revision: null },
    operations: [],
    databaseId: worksheet,
  };
  return project.edits.runArchicadOps(project.file, request);
};

test('activates the floor plan for an edit, and restores the window even if the edit fails', async () => {
  project.archicad.act('window', { type: '3DModel' });
  await project.edit(move);
  project.archicad.act('fail', { command: 'MoveElements' });
  expect(await project.edit(move)).toMatchObject({ status: 'failed' });
  const turns = [{ windowType: 'FloorPlan', storyIndex: 0 }, { windowType: '3DModel' }];
  expect(shown()).toEqual([...turns, ...turns]);

  project.archicad.act('fail', { command: 'ChangeWindow' });
  expect(await project.edit(move)).toMatchObject({ status: 'ok' });
  expect(inFront()).toBe('3DModel');
});

test('a worksheet stays active between edits, until a moment after the last one', async () => {
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
  for (let round = 0; round < 3; round += 1) {
    expect(await editWorksheet()).toMatchObject({ status: 'ok' });
    await vi.advanceTimersByTimeAsync(2000);
    expect(inFront()).toBe('Worksheet');
  }
  await vi.advanceTimersByTimeAsync(500);
  await vi.waitFor(() => expect(inFront()).toBe('FloorPlan'));
  expect(shown()).toHaveLength(4);

  await editWorksheet();
  await project.edit(move);
  expect(shown().slice(4)).toEqual([{ databaseId: { guid: worksheet } }, { windowType: 'FloorPlan' }]);
});

test('changes nothing if the worksheet can’t be activated', async () => {
  project.archicad.act('fail', { command: 'ChangeWindow', message: 'It is hidden' });
  expect(await editWorksheet()).toMatchObject({ status: 'failed', message: 'ChangeWindow: It is hidden' });
  worksheet = project.archicad.house.databases.find(({ type }) => type !== 'Worksheet')?.guid ?? '';
  expect(await editWorksheet()).toMatchObject({
    message: expect.stringContaining('Archicad did not bring up this worksheet, so nothing was changed.'),
  });
});

test('restores the window after a floor plan edit that used a worksheet', async () => {
  const { port } = project.archicad;
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
  project.archicad.act('window', { type: '3DModel' });
  await onFloorPlanWindow(port, () => inWorksheetWindow(port, worksheet, async () => {}));
  await vi.advanceTimersByTimeAsync(3000);
  expect(inFront()).toBe('3DModel');
  expect(shown()).toHaveLength(3);
});
