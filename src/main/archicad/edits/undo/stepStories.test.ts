import { expect, test } from 'vitest';
import type { ArchicadOp, CreatedType } from '../../../../shared/cad/archicad/operations';
import { type OpenProject, openForEditing, wall } from '../simulated/openForEditing';

const id = wall('IW-02');
const toStory = (floorIndex: number): ArchicadOp => ({ op: 'ac.header', ids: [id], set: { floorIndex } });
const create = (kind: CreatedType, item: object): ArchicadOp => ({
  op: 'ac.create',
  kind,
  items: [{ ...item }],
});
const newWall = (floorIndex: number) =>
  create('Wall', { begCoordinate: { x: 20, y: 0 }, endCoordinate: { x: 24, y: 0 }, floorIndex });

/**
 * Returns the name of the story of an element, and its height above that story. Without an id, the newest
 * element counts.
 */
function placeOf({ archicad: { house } }: OpenProject, guid?: string) {
  const element = guid === undefined ? [...house.elements.values()].at(-1) : house.elements.get(guid);
  const story = house.stories.find(({ index }) => index === element?.floorIndex);
  return [story?.name, element?.details.level];
}

test('undo and redo find the stories of their elements after Archicad has renumbered them', async () => {
  const project = await openForEditing();
  const { archicad } = project;
  const polygonCoordinates = [
    { x: 20, y: 0 },
    { x: 24, y: 0 },
    { x: 24, y: 3 },
  ];
  await project.edit(toStory(1));
  await project.edit(create('Slab', { polygonCoordinates, floorIndex: 1, level: 3 }));
  const place = ['Upper Floor', expect.closeTo(0.1)];
  expect(placeOf(project)).toEqual(place);
  await project.undo();
  archicad.act('insertStory', { below: 0, name: 'Cellar' });
  expect(await project.redo()).toMatchObject({ status: 'ok' });
  expect(placeOf(project)).toEqual(place);

  expect(await project.undo()).toMatchObject({ status: 'ok' });
  // The wall has another story number now, so the undo asks first.
  expect(await project.undo(true)).toMatchObject({ status: 'ok' });
  expect(placeOf(project, id)[0]).toBe('Ground Floor');
  archicad.act('deleteStory', { index: 0 });
  expect(await project.redo(true)).toMatchObject({ status: 'ok' });
  expect(placeOf(project, id)[0]).toBe('Upper Floor');
});

test('a step whose story was deleted is refused', async () => {
  const project = await openForEditing();
  const { archicad } = project;
  await project.edit(toStory(1));
  await project.edit(newWall(1));
  await project.undo();
  archicad.act('deleteStory', { index: 1 });
  const count = archicad.house.elements.size;
  expect(await project.redo()).toMatchObject({
    status: 'not_undoable',
    message: 'Dolva cannot redo “Edit 2”: its story is no longer in the project.',
    undo: { canRedo: false },
  });
  expect(archicad.house.elements.size).toBe(count);
});

test('a redo also finds a story that an earlier redo has created again', async () => {
  const project = await openForEditing();
  const { stories } = project.archicad.house;
  const attic = { index: 3, name: 'Attic', level: 8.25, dispOnSections: true };
  await project.edit({ op: 'ac.stories', stories: [...stories, attic] });
  await project.edit(newWall(3));
  for (const step of [project.undo, project.undo, project.redo, project.redo]) {
    expect(await step()).toMatchObject({ status: 'ok' });
  }
  expect(placeOf(project)[0]).toBe('Attic');
});

test('an edit stays on its story if others were inserted since, and is refused if its story was deleted', async () => {
  const project = await openForEditing();
  const { archicad, edits, file } = project;
  const { stories } = archicad.house;
  const drawWall = (floorIndex: number) => {
    const request = { key: 'k', label: 'Draw a wall', expected: { revision: null }, stories };
    return edits.runArchicadOps(file, { ...request, operations: [newWall(floorIndex)] });
  };
  archicad.act('insertStory', { below: 0, name: 'Cellar' });
  expect(await drawWall(1)).toMatchObject({ status: 'ok' });
  expect(placeOf(project)[0]).toBe('Upper Floor');
  archicad.act('deleteStory', { index: 2 });
  const message = 'its story is no longer in the project';
  expect(await drawWall(1)).toMatchObject({ status: 'rejected', message, failed: [{ isHeldBack: true }] });
});
