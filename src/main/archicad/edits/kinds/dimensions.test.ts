import { expect, test } from 'vitest';
import type { OpPoint } from '../../../../shared/cad/archicad/operations';
import { partGuid } from '../../../../simulators/archicad/seed';
import { exactPoint } from '../replies';
import { editedArchicad } from '../sequence';
import { door, type OpenProject, openForEditing, wall } from '../simulated/openForEditing';
import { createDimensions } from './dimensions';

const host = wall('IW-01');
const placed = partGuid('dimension', 'DM-02');
const free: OpPoint = [20, 0];

const dimensionsOf = ({ archicad }: OpenProject) =>
  [...archicad.house.elements.values()].filter(({ type }) => type === 'Dimension');

/** Returns the start point of the wall with a small offset, as a page would send it. */
function beginningOf({ archicad }: OpenProject): OpPoint {
  const [x, y] = exactPoint(archicad.house.elements.get(host)?.details.begCoordinate) ?? [0, 0];
  return [x + 0.0005, y];
}

const item = (...points: readonly object[]) => ({ points, linePos: [0, -3], direction: [1, 0] });

test('a dimension is attached to the points of the elements below it', async () => {
  const project = await openForEditing();
  const before = dimensionsOf(project);
  const beginning = { at: beginningOf(project), element: host };
  const items = [
    item({ at: free }),
    item(beginning, { at: free }, { at: [1, 1], element: door('D-02') }),
    item({ at: [3, 3], element: host }, { at: free }),
  ];
  const settings = { appearance: 'Linear', textPen: 5 };
  const edited = await project.edit({
    op: 'ac.create',
    kind: 'Dimension',
    items: items.map((each) => ({ ...each, settings, layerIndex: 3 })),
  });
  expect(edited).toMatchObject({
    result: {
      failed: [{ id: 'new:0', message: 'A dimension needs two points.' }],
      createdByOp: [[null, expect.any(String), expect.any(String)]],
      warnings: Array(2).fill('Some points could not be tied to their elements: they stay fixed.'),
    },
  });
  // The temporary dimensions that served to identify the points have been deleted.
  const made = dimensionsOf(project).slice(before.length);
  const fixed = { coordinate: { x: 20, y: 0 } };
  expect(made).toMatchObject([
    {
      layerIndex: 3,
      details: {
        witnessPoints: [{ baseElementId: { guid: host }, inIndex: 1 }, fixed, { coordinate: { x: 1, y: 1 } }],
        settings,
      },
    },
    { details: { witnessPoints: [{ coordinate: { x: 3, y: 3 } }, fixed] } },
  ]);
});

test('a point that Archicad confuses with another one stays fixed', async () => {
  const project = await openForEditing();
  const archicad = editedArchicad(project.archicad.port, false);
  const count = dimensionsOf(project).length;
  let readings = 0;
  const tapir: typeof archicad.tapir = async (name, parameters) => {
    const reply = await archicad.tapir(name, parameters);
    if (name !== 'GetDimensionData') return reply;
    readings += 1;
    return readings === 1 ? reply : { dimensionsData: [{ witnessPoints: [] }] };
  };
  const points = item({ at: beginningOf(project), element: host }, { at: free });
  expect(await createDimensions({ ...archicad, tapir }, [points])).toMatchObject({
    made: [{ id: expect.any(String) }],
    warnings: ['Some points could not be tied to their elements: they stay fixed.'],
  });
  expect(dimensionsOf(project)).toHaveLength(count + 1);
  expect(dimensionsOf(project).at(-1)?.details.witnessPoints).not.toMatchObject([{ inIndex: 1 }, {}]);
});

test('recreates a dimension with other points, and undoes that', async () => {
  const project = await openForEditing();
  const { archicad, edit, undo, redo } = project;
  const before = dimensionsOf(project);
  const old = archicad.house.elements.get(placed);
  const replace = {
    op: 'ac.dimension.replace',
    id: placed,
    item: item({ at: free }, { at: [22, 0] }),
  } as const;

  archicad.act('refuse', { ids: placed, message: 'It is reserved' });
  expect(await edit(replace)).toMatchObject({
    status: 'rejected',
    failed: [{ id: placed, message: 'It is reserved' }],
  });
  expect(dimensionsOf(project)).toEqual(before);
  archicad.act('refuse', { ids: placed, message: null });

  expect(await edit(replace)).toMatchObject({ result: { replaced: [[placed, expect.any(String)]] } });
  const points = (x: number) => ({ details: { witnessPoints: [{ coordinate: { x } }, {}] } });
  for (let round = 0; round < 2; round += 1) {
    expect(dimensionsOf(project)).toHaveLength(before.length);
    expect(dimensionsOf(project).at(-1)).toMatchObject(points(20));
    expect(await undo()).toMatchObject({ status: 'ok' });
    const { dimensionLinePosition, direction, settings } = old?.details ?? {};
    expect(dimensionsOf(project).at(-1)).toMatchObject({
      layerIndex: old?.layerIndex,
      details: {
        dimensionLinePosition,
        direction,
        settings,
        witnessPoints: old?.details.witnessPoints,
      },
    });
    expect(await redo()).toMatchObject({ status: 'ok' });
  }

  archicad.act('delete', {
    ids: dimensionsOf(project)
      .slice(-1)
      .map(({ guid }) => guid),
  });
  await project.journal.check('read');
  expect(await undo()).toMatchObject({ status: 'rejected' });
  expect(dimensionsOf(project)).toHaveLength(before.length - 1);
});
