import { expect, test } from 'vitest';
import { partGuid } from '../../../../simulators/archicad/seed';
import { NOTHING_DONE } from '../kinds/operationKind';
import { editedArchicad } from '../sequence';
import { openForEditing, wall } from '../simulated/openForEditing';
import {
  favoriteSnapshot,
  readDimensionForReplace,
  readDimensionSettings,
  snapshotModifyFields,
} from './stateReaders';

type Fields = Readonly<Record<string, unknown>>;

const straight = { begThickness: 0.3, endThickness: 0.3 };
const tapered = { begThickness: 0.3, endThickness: 0.2 };
const material = { guid: 'C0FFEE00-0000-4000-8000-000000000001' };
const ownHeight = { height: 2.7, relativeTopStory: 0, topOffset: 0 };
const linked = { height: 2.7, relativeTopStory: 1, topOffset: -0.2 };
const runs = [{ text: 'North', bold: true, from: 0 }, { text: ' side' }];
const placed = { position: { x: 1, y: 2 }, text: 'North side' };

test.each<[string, type: string, details: Fields, written: Fields, old: Fields | null]>([
  ['a thickness', 'Wall', straight, { thickness: 0.4 }, { thickness: 0.3 }],
  ['no thickness of a tapered wall', 'Wall', tapered, { thickness: 0.4 }, null],
  ['a height of its own', 'Wall', ownHeight, { height: 3 }, { height: 2.7 }],
  [
    'a link that the edit makes',
    'Wall',
    ownHeight,
    { relativeTopStory: 1, topOffset: 0 },
    { height: 2.7, relativeTopStory: 0 },
  ],
  ['a linked height', 'Wall', linked, { height: 3 }, { relativeTopStory: 1, topOffset: -0.2 }],
  ['no display of a symbolic cut', 'Wall', { displayOption: 'CutAll' }, { displayOption: 'Standard' }, null],
  [
    'the whole structure of a wall',
    'Wall',
    {
      ...straight,
      ...linked,
      structureType: 'Basic',
      buildingMaterialId: material,
      referenceLineLocation: 'Center',
    },
    { structureType: 'Composite', compositeId: { guid: 'X' } },
    {
      structureType: 'Basic',
      buildingMaterialId: material,
      thickness: 0.3,
      relativeTopStory: 1,
      topOffset: -0.2,
      referenceLineLocation: 'Center',
    },
  ],
  [
    'the material that a fill comes from',
    'Hatch',
    { fillId: { guid: 'Y' }, buildingMaterialId: material, fillPenIndex: 3, foregroundColor: { red: 1 } },
    { fillId: { guid: 'X' }, fillPenIndex: 4 },
    { buildingMaterialId: material, fillPenIndex: 3, foregroundColor: { red: 1 } },
  ],
  ['a text', 'Text', placed, { text: 'South' }, { text: 'North side' }],
  [
    'the runs that a style changes',
    'Text',
    { ...placed, runs, style: { bold: false, italic: false } },
    { style: { bold: true } },
    { runs: [{ text: 'North', bold: true }, { text: ' side' }], style: { bold: false } },
  ],
  ['a position', 'Text', placed, { coordinate: { x: 5, y: 5 } }, { coordinate: { x: 1, y: 2, z: 0 } }],
  [
    'an override as a whole',
    'Slab',
    { top: { overridden: false, index: 2 } },
    { top: { overridden: true } },
    {
      top: { overridden: false, index: 2 },
    },
  ],
  ['nothing if a value is unknown', 'Slab', { level: 0 }, { zCoordinate: 1, color: 2 }, null],
])('%s is read back', (_name, type, details, written, old) => {
  expect(snapshotModifyFields(type, written, { type, details })).toEqual(old);
});

test('settings are not restored if some of them could not be stored, and no favorites are left behind', async () => {
  const { archicad } = await openForEditing();
  const edited = editedArchicad(archicad.port, false);
  const ids = [wall('IW-01'), '11111111-2222-3333-4444-555555555555', wall('IW-03')];
  const undoing = await favoriteSnapshot(edited, ids, { key8: 'abcdefgh', index: 2 });
  expect(undoing?.undo({ ...NOTHING_DONE, ok: ids })).toBeNull();
  expect(undoing?.cleanup).toEqual([
    { op: 'ac.favorites.delete', names: ['Dolva undo abcdefgh 2.0', 'Dolva undo abcdefgh 2.2'] },
  ]);
});

test('reads a dimension with the elements that its points are attached to', async () => {
  const { archicad } = await openForEditing();
  const edited = editedArchicad(archicad.port, false);
  const tied = partGuid('dimension', 'DM-03');
  const fixed = partGuid('dimension', 'DM-04');
  expect((await readDimensionForReplace(edited, tied))?.points[1]).toMatchObject({
    at: [0.365, 4.6],
    element: wall('IW-04'),
    ref: { inIndex: 1, line: false },
  });
  expect(await readDimensionForReplace(edited, fixed)).toMatchObject({
    points: [{ at: [0, 0] }, { at: [0, 8.4] }],
    direction: [0, 1],
    linePos: [-2.2, 0],
    floorIndex: 0,
  });
  const fields = { referencePoint: { x: 0, y: 0 }, linePen: 3 };
  const { linePen } = (await readDimensionForReplace(edited, fixed))?.settings ?? {};
  const settings = await readDimensionSettings(edited, [fixed], fields);
  expect(settings?.get(fixed)).toEqual({ referencePoint: { x: -2.2, y: 0 }, linePen });
  expect(await readDimensionSettings(edited, [fixed], { ...fields, unheardOf: 1 })).toBeNull();
});
