import { expect, test } from 'vitest';
import type { ArchicadOp } from '../../../../shared/cad/archicad/operations';
import { partGuid } from '../../../../simulators/archicad/seed';
import { guidFor } from '../../../../simulators/archicad/values';
import { editedArchicad, runArchicadOp } from '../sequence';
import { door, type OpenProject, openForEditing, wall } from '../simulated/openForEditing';
import { testUndoAndRedo } from '../simulated/undoAndRedo';

const walls = [wall('IW-01'), wall('IW-03')];
const sofa = partGuid('object', 'F-02');
const label = partGuid('label', 'LB-01');
const terrace = partGuid('text', 'TX-01');

/** Returns an operation that is tested after another one has changed the same values. */
const twice =
  (before: ArchicadOp, then: ArchicadOp) =>
  async ({ edit }: OpenProject) => {
    expect(await edit(before)).toMatchObject({ status: 'ok', result: { failed: [] } });
    return [then];
  };

const fireRating = { op: 'ac.property', ids: walls, propertyId: guidFor('property Fire Rating') } as const;
const classified = {
  op: 'ac.classification',
  ids: walls,
  systemId: guidFor('classification system'),
} as const;
const position = (value: string): ArchicadOp => ({
  op: 'ac.category',
  ids: walls,
  type: 'Position',
  valueId: guidFor(`category Position ${value}`),
});
const finish = (value: string): ArchicadOp => ({
  op: 'ac.gdl',
  ids: [sofa],
  params: [
    { name: 'gs_finish', value },
    { name: 'A', value: 3 },
  ],
});
const marker = (value: string): ArchicadOp => ({
  op: 'ac.marker',
  ids: [label],
  params: [{ name: 'Frame', value }],
});
const modify = (elementType: string, ids: readonly string[], fields: object): ArchicadOp => ({
  op: 'ac.modify',
  elementType,
  ids,
  fields: { ...fields },
});

testUndoAndRedo({
  'layers and IDs': [{ op: 'ac.header', ids: [...walls, label], set: { layerIndex: 2, id: 'X' } }],
  'another story': [{ op: 'ac.header', ids: walls, set: { floorIndex: 1 } }],
  'the top link of walls': [modify('Wall', walls, { relativeTopStory: 1, topOffset: 0 })],
  'the thickness of walls': [modify('Wall', walls, { thickness: 0.3 })],
  'how walls are shown': [modify('Wall', walls, { displayOption: 'Outline', viewDepthLimitation: 'Global' })],
  'the position of furniture': [
    modify('Object', [sofa, partGuid('object', 'F-03')], { coordinates: { x: 1, y: 2 } }),
  ],
  'the words of a text': [modify('Text', [terrace], { text: 'Deck' })],
  'a property without a value': [{ ...fireRating, value: 'F30' }],
  'a property': twice({ ...fireRating, value: 'F30' }, { ...fireRating, value: 'F90' }),
  'a classification': twice(
    { ...classified, itemId: null },
    { ...classified, itemId: guidFor('classification Slab') },
  ),
  'a category': twice(position('Exterior'), position('Interior')),
  'the parameters of an object': twice(finish('Oak'), finish('Ash')),
  'the library part of an object': [{ op: 'ac.libPart', ids: [sofa], libraryPart: 'Bed' }],
  'a marker': twice(marker('Round'), marker('Square')),
});

test('doesn’t request changes that Archicad can’t make', async () => {
  const { archicad, edit } = await openForEditing();
  const depth = await edit(modify('Door', [door('D-02'), door('D-03')], { revealDepthOffset: 0.1 }));
  const message = 'Archicad takes a reveal depth only once, so Dolva does not change it.';
  expect(depth).toMatchObject({ status: 'rejected', failed: [{ id: door('D-02'), message }, { message }] });
  expect(await edit(modify('Wall', walls, { displayOption: 'CutAll' }))).toMatchObject({
    status: 'rejected',
  });
  const level = partGuid('level', 'LV-01');
  expect(await edit(modify('LevelDimension', [level], { textPen: 3 }))).toMatchObject({
    message:
      'The Archicad plugin cannot change a placed Level Dimension: Drag, Rotate, Mirror and Delete work.',
  });
  expect(archicad.requests.filter(({ command }) => command.startsWith('Modify'))).toEqual([]);
});

test('a wall keeps its new display option if only the view depth is refused', async () => {
  const project = await openForEditing();
  const archicad = editedArchicad(project.archicad.port, false);
  const written: unknown[] = [];
  const tapir: typeof archicad.tapir = async (name, parameters = {}) => {
    written.push(parameters.wallsWithDetails);
    const isSecond = written.length === 2;
    return isSecond ? { success: false, error: { message: 'Too deep' } } : archicad.tapir(name, parameters);
  };
  const op = modify('Wall', walls, {
    displayOption: 'Outline',
    viewDepthLimitation: 'Global',
    thickness: 0.3,
  });
  const failed = walls.map((id) => ({ id, message: 'Too deep' }));
  expect(await runArchicadOp({ ...archicad, tapir }, op)).toMatchObject({ ok: walls, failed });
  expect(written).toMatchObject([
    [{ thickness: 0.3 }, {}],
    [{ viewDepthLimitation: 'Global' }, {}],
  ]);
});

test('furniture keeps its height when it is moved in the plan', async () => {
  const { archicad, edit } = await openForEditing();
  archicad.act('change', { ids: 'F-03', details: { origin: { x: 1, y: 1, z: 0.7 } } });
  await edit(modify('Object', [sofa, partGuid('object', 'F-03')], { coordinates: { x: 1, y: 2 } }));
  expect(archicad.requests.find(({ command }) => command === 'ModifyObjects')).toMatchObject({
    parameters: { objectsWithDetails: [{ coordinates: { x: 1, y: 2, z: 0 } }, { coordinates: { z: 0.7 } }] },
  });
});

test('reports a refusal for each element, and undoes only the other changes', async () => {
  const { archicad, edit, undo } = await openForEditing();
  archicad.act('refuse', { ids: 'IW-03', message: 'It is someone else’s' });
  const before = archicad.house.elements.get(wall('IW-03'));
  expect(await edit(modify('Wall', walls, { thickness: 0.3 }))).toMatchObject({
    status: 'ok',
    result: { ids: [wall('IW-01')], failed: [{ id: wall('IW-03'), message: 'It is someone else’s' }] },
  });
  archicad.act('refuse', { ids: 'IW-03', message: null });
  expect(await undo()).toMatchObject({ status: 'ok', result: { ids: [wall('IW-01')] } });
  expect(archicad.house.elements.get(wall('IW-03'))).toEqual(before);
});

test('a door stays where it is if its wall refuses a new shape', async () => {
  const { archicad, edit } = await openForEditing();
  const before = archicad.house.elements.get(door('D-02'));
  const id = wall('IW-02');
  archicad.act('refuse', { ids: ['IW-02'], message: 'The layer is locked' });
  const reshaped: ArchicadOp[] = [
    { op: 'ac.geom', ids: [id], command: 'setGeometry', fields: { begCoordinate: { x: 4, y: 3.4 } } },
    {
      op: 'ac.modify',
      elementType: 'Door',
      ids: [door('D-02')],
      fields: { centerOffset: 0.9 },
      hostIds: [id],
    },
  ];
  expect(await edit(...reshaped)).toMatchObject({ status: 'rejected', message: 'The layer is locked' });
  expect(archicad.house.elements.get(door('D-02'))).toEqual(before);
});

test('a change can’t be undone if the previous value can’t be restored', async () => {
  const { edit, undo } = await openForEditing();
  expect(await edit(marker('Round'))).toMatchObject({
    status: 'ok',
    result: { undo: { undoBlocked: true } },
  });
  expect(await undo()).toMatchObject({ status: 'not_undoable' });
});

test('recreates a text with several lines if Archicad refuses to change it', async () => {
  const { archicad, edit, undo, redo } = await openForEditing();
  const runs = [
    { text: 'Terrace\n', bold: true, penIndex: 5 },
    { text: 'of larch', penIndex: 7 },
  ];
  const { elements } = archicad.house;
  const now = () => [...elements.values()].filter(({ type, id }) => type === 'Text' && id === 'TX-01');
  const old = elements.get(terrace);
  archicad.act('change', { ids: 'TX-01', layerIndex: 3, details: { text: 'Terrace\nof larch', runs } });

  const edited = await edit(modify('Text', [terrace], { style: { penIndex: 2 } }));
  const [text] = now();
  expect(edited).toMatchObject({
    status: 'ok',
    result: { failed: [], created: [text?.guid], replaced: [[terrace, text?.guid]] },
  });
  expect(now()).toHaveLength(1);
  expect(text).toMatchObject({
    floorIndex: old?.floorIndex,
    layerIndex: 3,
    details: {
      position: old?.details.position,
      style: { penIndex: 2, height: 2.5 },
      runs: [{ text: 'Terrace\n', bold: true }, { text: 'of larch' }],
    },
  });
  expect(text?.details.runs).not.toMatchObject([{ penIndex: 5 }, {}]);

  expect(await undo(true)).toMatchObject({ status: 'ok', result: { failed: [] } });
  expect(now()).toMatchObject([{ details: { runs, text: 'Terrace\nof larch' } }]);
  expect(await redo()).toMatchObject({ status: 'ok', result: { failed: [] } });
  expect(now()).toMatchObject([{ details: { style: { penIndex: 2 } } }]);

  // The old text can't be deleted, so the new one is deleted instead.
  archicad.act('fail', { command: 'DeleteElements', code: 7, message: 'It is reserved' });
  const before = now();
  expect(await edit(modify('Text', [before[0]?.guid ?? ''], { text: 'a\nb' }))).toMatchObject({
    status: 'rejected',
    message: 'It is reserved',
  });
  expect(now()).toEqual(before);
});
