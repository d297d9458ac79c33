import { expect, test } from 'vitest';
import { readDimension } from './dimension';
import { readElementDetails } from './elementDetails';

const at = (x: number, y: number) => ({ x, y });
const WALL = { begCoordinate: at(0, 0), endCoordinate: at(4.0000000001, 0), begThickness: 0.3 };
const OUTSIDE = { ...WALL, referenceLineLocation: 'CoreOutside', offset: 0.1 };
const TRIANGLE = [at(0, 0), at(1, 0), at(0, 1)];
const ENDS = { begCoordinate: at(1, 1), midCoordinate: at(2, 2), endCoordinate: at(3, 3) };

test.each<[string, string, object, object]>([
  ['is centred on its line', 'Wall', WALL, { wall: { b: at(4, 0), width: 0.3, left: 0.15, right: 0.15 } }],
  ['is on the inside of its line', 'Wall', OUTSIDE, { wall: { left: 0.1, right: expect.closeTo(0.2) } }],
  [
    'is flipped and curved',
    'Wall',
    { ...OUTSIDE, flipped: true, arcAngle: 0.5 },
    { wall: { left: expect.closeTo(0.2), right: 0.1, arc: true, arcAngle: 0.5 } },
  ],
  [
    'is a polygon',
    'Wall',
    { ...WALL, geometryType: 'Polygonal', polygonOutline: TRIANGLE },
    { wallPolygon: { outline: TRIANGLE } },
  ],
  [
    'has an invalid hole and one with an arc',
    'Slab',
    {
      polygonOutline: [...TRIANGLE, { x: 'broken' }],
      holes: [
        { polygonOutline: TRIANGLE.slice(1), polygonArcs: [{ begIndex: 0, endIndex: 1, arcAngle: 9 }] },
        { polygonCoordinates: TRIANGLE, arcs: [{ begIndex: 0, endIndex: 1, arcAngle: 2 }, { begIndex: 1 }] },
        TRIANGLE,
      ],
    },
    {
      slab: {
        outline: TRIANGLE,
        holes: [TRIANGLE, TRIANGLE],
        holeArcs: [[{ b: 0, e: 1, angle: 2 }], null],
      },
    },
  ],
  [
    'is always a full circle',
    'Circle',
    { origin: at(0.00004, 1), ratio: 0, begAngle: 1, endAngle: 2, isWhole: false },
    { arc: { origin: at(0, 1), ratio: 1, begAngle: 0, endAngle: 2 * Math.PI, whole: true } },
  ],
  [
    'has a leader to its element',
    'Label',
    { ...ENDS, ownerElementId: { guid: 'W' }, leaderLine: { hasLeaderLine: true, leaderShape: 'Wavy' } },
    { parent: 'W', label: { position: at(3, 3), leader: [at(1, 1), at(2, 2), at(3, 3)], hasLeader: true } },
  ],
  [
    'has no leader',
    'Label',
    { ...ENDS, hasLeaderLine: false, leaderLine: { hasLeaderLine: true }, style: { penIndex: 7 } },
    { label: { position: at(1, 1), pen: 7, hasLeader: false, style: { pen: 7 } } },
  ],
  [
    'has its own material, pens and visibility',
    'Shell',
    {
      compositeId: { attributeId: { guid: 'C' } },
      cutFillPen: { overridden: true, penIndex: 4 },
      cutFillBackgroundPen: { overridden: false, penIndex: 5 },
      visibility: { showOnHome: true, showRelAbove: 2 },
    },
    { composite: 'C', pens: { cutFill: 4 }, visibility: { showOnHome: true, auto: false, showRelAbove: 2 } },
  ],
])('reads an element that %s: %s', (_case, type, details, parts) => {
  expect(readElementDetails(type, { ...details })).toMatchObject(parts);
});

test('reads the upward faces of a morph at its position', () => {
  const vertices = [0, 1].flatMap((z) => [at(0, 0), at(1, 0), at(1, 1), at(0, 1)].map((v) => ({ ...v, z })));
  const polygons = [
    { vertexIds: [5, 6, 7, 8] },
    { vertexIds: [4, 3, 2, 1] },
    { vertexIds: [1, 2, 6, 5] },
    { vertexIds: [5, 6] },
  ];
  const origin = { x: 10, y: 0, z: 0 };
  const top = [[at(10, 0), at(11, 0), at(11, 1), at(10, 1)]];
  expect(readElementDetails('Morph', { body: { vertices, polygons }, origin }).morph?.top).toEqual(top);

  const fromZero = polygons.map(({ vertexIds }) => ({ vertexIds: vertexIds.map((id) => id - 1) }));
  const body = { vertices, polygons: fromZero };
  expect(readElementDetails('Morph', { body, origin }).morph?.top).toEqual(top);
});

test('reads the measured points of a dimension', () => {
  const dimension = readDimension({
    dimensionLinePosition: at(0, 2),
    direction: at(3, 4),
    witnessPoints: [
      { coordinate: at(0, 0), dimensionPosition: at(0, 2), baseElementId: { guid: 'AB' }, inIndex: 2 },
      { coordinate: at(5, 0), dimensionPosition: at(5, 2), dimensionValue: 5.00001 },
      { coordinate: at(9, 0) },
    ],
  });
  expect(dimension?.direction).toEqual(at(0.6, 0.8));
  expect(dimension?.witnesses).toMatchObject([{ base: 'AB', ref: { inIndex: 2 } }, { value: 5 }]);
  expect(readDimension({ dimensionLinePosition: at(0, 2), direction: at(0, 0) })).toBeNull();
});
