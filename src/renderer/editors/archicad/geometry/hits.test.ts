import { expect, test } from 'vitest';
import type { OpeningBlock, PlanElement } from '../../../../shared/cad/plan';
import { at, rectangle } from '../../../plans/testing/house';
import { planElement, planWall } from '../../../plans/testing/planOf';
import { nearestOutlineEdge, outlineEdges, splitPieceAt } from './edges';
import { distanceToCurve, hitSnapPoints, hitTestElement, nearestWitness } from './hits';
import { elementHotspots, openingNodes, textBoxCorners } from './hotspots';
import { offsetPolygon } from './offsetPolygon';

const line = (guid: string, x0: number, y0: number, x1: number, y1: number): PlanElement =>
  planElement('Line', guid, { line: { begin: at(x0, y0), end: at(x1, y1), pen: 1 } });
const SLAB = {
  outline: rectangle(0, 0, 10, 10),
  // Programs send holes in both directions.
  holes: [rectangle(2, 2, 4, 4), rectangle(6, 6, 8, 8).reverse()],
};
const slab = planElement('Slab', 'S', { slab: { ...SLAB, level: 0, thickness: 0.2 } });
const mesh = planElement('Mesh', 'M', { mesh: { ...SLAB, level: 0 } });
const dimension = planElement('Dimension', 'D', {
  dimension: {
    direction: at(1, 0),
    linePos: at(0, 1),
    witnesses: [0, 4].map((x) => ({ at: at(x, 0), onLine: at(x, 1), value: 4 })),
  } as PlanElement['dimension'] & object,
});

test.each<[string, PlanElement, { x: number; y: number }, object | null]>([
  [
    'the start of a very short line',
    line('L', 0, 0, 0.1, 0),
    at(0.05, 0),
    { kind: 'end', which: 'begCoordinate' },
  ],
  ['the body of a line', line('L', 0, 0, 5, 0), at(2, 0.1), { kind: 'body' }],
  ['nothing beside a line', line('L', 0, 0, 5, 0), at(2, 0.3), null],
  ['a corner of a hole', slab, at(2.1, 2), { kind: 'vertex', contour: 1, index: 0 }],
  ['an edge of the outline', slab, at(5, 0.1), { kind: 'edge', contour: 0, index: 0 }],
  ['nothing at an edge of the outline of a mesh', mesh, at(5, 0.1), null],
  ['a corner of a mesh', mesh, at(0, 0.1), { kind: 'hotspot' }],
  ['an edge of a hole of a mesh', mesh, at(3, 2), { kind: 'edge', contour: 1 }],
  ['a dimension between its witness lines', dimension, at(2, 1.1), { kind: 'dimLine', at: at(2, 1) }],
  ['nothing at a witness line of a dimension', dimension, at(4, 1.1), null],
])('a point of an element is recognised: %s', (_what, element, point, hit) => {
  const found = hitTestElement(element, point, 0.2);
  if (hit) expect(found).toMatchObject(hit);
  else expect(found).toBeNull();
});

test('a witness line is found along its whole length, but not on the line of its dimension', () => {
  const found = [at(4.1, 0), at(0, 0.5), at(4, 1), at(2, 0.5)].map((point) =>
    nearestWitness(dimension, point, 0.2),
  );
  expect(found).toEqual([1, 0, null, null]);
});

test('the distance from an arc to a point beyond its end is measured from that end', () => {
  // The arc is a quarter circle around the origin.
  const distance = (x: number, y: number) => distanceToCurve(at(x, y), at(1, 0), at(0, 1), Math.PI / 2);
  expect(distance(2, 2)).toBeCloseTo(Math.sqrt(8) - 1);
  expect(distance(1, -1)).toBeCloseTo(1);
  const arc = planElement('PolyLine', 'P', {
    polyline: { points: [at(1, 0), at(0, 1)], arcs: [{ b: 0, e: 1, angle: Math.PI / 2 }], pen: 1 },
  });
  expect(hitSnapPoints(arc, at(0.7, 0.7), 0.1)?.mid.x).toBeCloseTo(Math.SQRT1_2);
});

test('a door has hotspots at its ends, at its centre and on its leaf', () => {
  const opening = { kind: 'door', width: 0.9, centerOffset: 2, oSide: true, reflected: true } as OpeningBlock;
  const wall = planWall('W', at(0, 0), at(5, 0));
  const { nodes, swing } = openingNodes(opening, wall.wall as PlanElement['wall'] & object);
  expect(nodes.map(({ x }) => x)).toEqual([1.55, 2, 2.45]);
  expect(swing).toEqual(at(1.55, 0.9));
  const door = planElement('Door', 'D', { opening: { ...opening, owner: 'W' } });
  expect(elementHotspots(door, new Map([['W', wall]])).special).toEqual([swing]);
});

test('the box of a text is positioned by its anchor', () => {
  const text = { position: at(0, 0), angle: 0, height: 2, text: 'Hall', pen: 1 };
  const style = { boxWidth: 10, boxHeight: 5, anchor: 'LeftTop' };
  const box = textBoxCorners(planElement('Text', 'T', { text: { ...text, style } }), 0.1);
  expect(box?.corners).toEqual([at(0, -0.5), at(1, -0.5), at(1, 0), at(0, 0)]);
  expect(textBoxCorners(planElement('Text', 'T', { text }), 0.1)).toBeNull();
});

test('the outward direction of an edge of a hole points into the hole, whatever the order of its points', () => {
  const inHoles = outlineEdges(slab).filter(({ contour }) => contour > 0);
  for (const { contour, a, b, outward } of inHoles) {
    const centre = contour === 1 ? 3 : 7;
    const x = (a.x + b.x) / 2 + outward.x;
    const y = (a.y + b.y) / 2 + outward.y;
    expect([x, y]).toEqual([centre, centre]);
  }
  expect(nearestOutlineEdge(slab, at(5, 0.1), 0.2)).toMatchObject({
    contour: 0,
    edge: 0,
    outward: at(0, -1),
  });
});

test('a line is cut at the nearest crossing lines on both sides of the click', () => {
  const crossed = line('A', 0, 0, 10, 0);
  const [left, right, end] = [2, 6, 10].map((x) => line(`X${x}`, x, -1, x, 1)) as [
    PlanElement,
    PlanElement,
    PlanElement,
  ];
  const pieceOf = (...others: PlanElement[]) => splitPieceAt(crossed, [crossed, ...others], at(4, 0.2));
  expect(pieceOf(left, right)).toMatchObject({ piece: [at(2, 0), at(6, 0)], cuts: [{}, {}] });
  expect(pieceOf(left, end)?.piece).toEqual([at(2, 0), at(10, 0)]);
  expect(pieceOf(end)).toBeNull();
});

test('a contour with arcs can be offset outwards and inwards', () => {
  const grown = offsetPolygon(rectangle(0, 0, 1, 1), [], 0.1, 0)?.pts;
  expect(grown?.map(({ x, y }) => [x.toFixed(3), y.toFixed(3)].join())).toEqual([
    '-0.100,-0.100',
    '1.100,-0.100',
    '1.100,1.100',
    '-0.100,1.100',
  ]);
  // The right edge is a half circle with a radius of 0.5 that curves outwards.
  const arcs = [{ b: 1, e: 2, angle: Math.PI }];
  expect(offsetPolygon(rectangle(0, 0, 1, 1), arcs, 0.2, 0)?.arcs[0]?.angle).toBeCloseTo(Math.PI);
  expect(offsetPolygon(rectangle(0, 0, 1, 1), arcs, -0.5, 0)).toBeNull();
});
