import { expect, test } from 'vitest';
import type { ArchicadOp, CreatedType } from '../../../../shared/cad/archicad/operations';
import { attributeGuid } from '../../../../simulators/archicad/attributes';
import { itemOf } from '../../../../simulators/archicad/commands/navigator';
import { guidFor } from '../../../../simulators/archicad/values';
import { tapirCall } from '../../bridge';
import { type OpenProject, openForEditing } from '../simulated/openForEditing';
import { testUndoAndRedo } from '../simulated/undoAndRedo';

const databaseOf = ({ archicad }: OpenProject, referenceId: string) => {
  const found = archicad.house.databases.find((database) => database.referenceId === referenceId);
  if (!found) throw new Error(`there is no ${referenceId}`);
  return found;
};

const duplicate = (project: OpenProject, referenceId = 'WS-02'): ArchicadOp => ({
  op: 'ac.worksheet.duplicate',
  sourceId: databaseOf(project, 'WS-01').guid,
  name: 'Copy',
  referenceId,
});

/** Whether a field is ignored in the comparison. This includes `z`, because new texts get a height of 0. */
const isNothing = (name: string, value: unknown) =>
  name === 'z' || (Array.isArray(value) && value.length === 0);

/** Returns the content of a worksheet, without data that a copy can't have. */
const contentsOf = (project: OpenProject, referenceId: string) =>
  project.archicad.house
    .elementsIn(databaseOf(project, referenceId).guid)
    .map(({ type, id, layerIndex, drawIndex, details }) => ({
      key: `${type} ${id}`,
      layerIndex,
      drawIndex,
      details,
    }))
    .sort((one, other) => (one.key < other.key ? -1 : 1))
    .map((element) =>
      JSON.parse(JSON.stringify(element, (name, value) => (isNothing(name, value) ? undefined : value))),
    );

const favoritesOf = async ({ archicad }: OpenProject) =>
  JSON.stringify(await tapirCall(archicad.port, 'GetFavoriteFolders'));

const draw = (project: OpenProject, ...operations: readonly ArchicadOp[]) =>
  project.edits.runArchicadOps(project.file, {
    key: 'draw-in-worksheet',
    label: 'Draw',
    expected: { revision: null },
    operations,
    databaseId: databaseOf(project, 'WS-01').guid,
  });

const create = (kind: CreatedType, ...items: readonly object[]): ArchicadOp => ({
  op: 'ac.create',
  kind,
  items: items.map((item) => ({ ...item })),
});

testUndoAndRedo({
  'the name of a view': (project) => {
    const itemId = itemOf(databaseOf(project, 'S-01'));
    const before = { name: 'Section A', id: 'S-01' };
    return [{ op: 'ac.nav.rename', itemId, name: 'Long Section', id: 'S-L', before }];
  },
  'a view of a section': (project) => {
    const parentId = guidFor('navigator folder drawings');
    return [{ op: 'ac.nav.clone', itemId: itemOf(databaseOf(project, 'S-01')), parentId }];
  },
  'a worksheet': [{ op: 'ac.worksheet.create', name: 'Sketch', referenceId: 'WS-02' }],
  'a copy of a worksheet': (project) => [duplicate(project)],
});

test('the copy of a worksheet contains everything that can be recreated', async () => {
  const project = await openForEditing();
  const p = { x: 0, y: 0 };
  const q = { x: 1, y: 2 };
  const r = { x: 3, y: 1 };
  const bezier = [p, q, r].map((_, index) => ({ lenPrev: 0.5, lenNext: index, dirAng: 1 }));
  const material = { guid: attributeGuid('BuildingMaterial', 'Brick') };
  const drawn = await draw(
    project,
    create('Arc', {
      origin: p,
      radius: 1,
      begAngle: 0,
      endAngle: 1,
      post: { modify: { ratio: 2, angle: 1 } },
    }),
    create('Circle', { origin: q, radius: 2, layerIndex: 2, post: { header: { drawIndex: 3 } } }),
    create('PolyLine', { coordinates: [p, q, r], arcs: [{ begIndex: 0, endIndex: 1, arcAngle: 1 }] }),
    create('Spline', {
      coordinates: [p, q, r],
      closed: false,
      post: { modify: { autoSmooth: false, bezierDirections: bezier } },
    }),
    create('Hatch', { coordinates: [p, q, r], buildingMaterialId: material }),
    create('Hotspot', { position: r }),
    create('Text', { coordinate: { ...q, z: 0 }, text: 'As built' }),
  );
  expect(drawn).toMatchObject({ status: 'ok', result: { failed: [] } });
  const copied = await project.edit(duplicate(project));
  expect(copied).toMatchObject({ status: 'ok', result: { failed: [], createdNavigatorItems: [/\w/] } });
  expect(copied).not.toHaveProperty('result.warnings');
  expect(contentsOf(project, 'WS-02')).toEqual(contentsOf(project, 'WS-01'));
  expect(await favoritesOf(project)).not.toContain('Dolva copy');
});

test('reports what can’t be copied, and copies everything else', async () => {
  const project = await openForEditing();
  const { archicad, edit } = project;
  const before = contentsOf(project, 'WS-01').length;
  const ends = [
    { x: 0, y: 0 },
    { x: 1, y: 2 },
  ];
  const points = ends.map(({ x, y }) => ({ at: [x, y] }));
  const dimension = { points, linePos: [0, 3], direction: [1, 0] };
  const runs = [{ text: 'Brick ', bold: true }, { text: '175' }];
  const drawn = await draw(
    project,
    create('Dimension', dimension, dimension),
    create('Label', {
      begCoordinate: ends[0],
      midCoordinate: ends[0],
      endCoordinate: ends[1],
      text: 'Brick',
    }),
    create('Spline', { coordinates: ends, closed: false }),
    create('Text', { coordinate: { x: 1, y: 1, z: 0 }, runs }),
    // This arc is copied as a circle, to which Archicad can't apply the favorite of an arc.
    create('Arc', { origin: ends[0], radius: 1, begAngle: 0, endAngle: 7, isWhole: true }),
  );
  expect(drawn).toMatchObject({ status: 'ok', result: { failed: [] } });
  expect(await edit(duplicate(project))).toMatchObject({
    result: {
      warnings: [
        '1 element came across without arrowheads or category.',
        'Not copied: 2 Dimension, 1 Label',
        '1 element was not copied: Archicad makes a spline from three points or more.',
        'A text with several styles came across in one style.',
      ],
    },
  });
  expect(contentsOf(project, 'WS-02')).toHaveLength(before + 2);

  archicad.act('fail', { command: 'CreateFavoritesFromElements' });
  const plain = await edit(duplicate(project, 'WS-03'));
  expect(plain).toMatchObject({
    result: { warnings: expect.arrayContaining([expect.stringMatching(/Favorite of 9 elements, so/)]) },
  });
  expect(contentsOf(project, 'WS-03')).toHaveLength(before + 2);
});

test('a failed copy leaves no worksheet behind', async () => {
  const project = await openForEditing();
  const { archicad, edit } = project;
  const { databases } = archicad.house;
  archicad.act('fail', { command: 'CreateTexts', message: 'The disk is full' });
  expect(await edit(duplicate(project))).toMatchObject({ status: 'failed', message: /The disk is full/ });
  expect(archicad.house.databases).toEqual(databases);
  expect(await favoritesOf(project)).not.toContain('Dolva copy');

  const taken = await edit(duplicate(project, ' ws-01'));
  const message = 'The ID  ws-01 is used by another worksheet. Pick another one.';
  expect(taken).toMatchObject({ status: 'rejected', failed: [{ id: 'new: ws-01', message }] });
});

test('asks for an update if the plugin is too old to rename a worksheet', async () => {
  const project = await openForEditing();
  const itemId = itemOf(databaseOf(project, 'WS-01'));
  const message = 'Names can be changed for only those of sections and elevations';
  project.archicad.act('fail', { command: 'RenameNavigatorItem', message });
  expect(await project.edit({ op: 'ac.nav.rename', itemId, name: 'Detail' })).toMatchObject({
    status: 'failed',
    message: /independent worksheet. Update it in Settings → Plugins/,
  });
  expect(await project.edit({ op: 'ac.nav.rename', itemId, name: 'Detail' })).toMatchObject({
    status: 'ok',
    result: { undo: { undoBlocked: true } },
  });
  expect(databaseOf(project, 'WS-01').name).toBe('Detail');
});
