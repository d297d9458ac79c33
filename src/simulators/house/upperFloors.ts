import { point, rectangle } from '../geometry/points';
import type { HousePart } from './records';

const story = 1;
const wall = { kind: 'wall', story, height: 2.5 } as const;
const door = { kind: 'door', story, sill: 0, height: 2.1, part: 'Door' } as const;
const window = { kind: 'window', story, height: 1.35, sill: 0.85, part: 'Window' } as const;
const zone = { kind: 'zone', story } as const;
const object = { kind: 'object', story } as const;
const bed = { x: 1.8, y: 2.1, z: 0.5 };

export const upperFloor: readonly HousePart[] = [
  { ...wall, id: 'AW-11', a: point(0, 8.4), b: point(12, 8.4), build: 'outer' },
  { ...wall, id: 'AW-12', a: point(12, 8.4), b: point(12, 0), build: 'outer' },
  { ...wall, id: 'AW-13', a: point(12, 0), b: point(0, 0), build: 'outer' },
  { ...wall, id: 'AW-14', a: point(0, 0), b: point(0, 8.4), build: 'outer' },
  { ...wall, id: 'IW-11', a: point(4.1, 0.365), b: point(4.1, 8.035), build: 'bearing' },
  { ...wall, id: 'IW-12', a: point(7, 0.365), b: point(7, 8.035), build: 'bearing' },
  { ...wall, id: 'IW-13', a: point(4.1875, 2.2), b: point(6.9125, 2.2), build: 'light' },
  { ...wall, id: 'IW-14', a: point(0.365, 4.2), b: point(4.0125, 4.2), build: 'light' },
  { ...wall, id: 'IW-15', a: point(7.0875, 4.9), b: point(11.635, 4.9), build: 'light' },

  { ...door, id: 'D-11', wall: 'IW-11', along: 2.85, width: 0.885 },
  { ...door, id: 'D-12', wall: 'IW-11', along: 5.1, width: 0.885, mirrored: true },
  { ...door, id: 'D-13', wall: 'IW-12', along: 2.45, width: 0.885, toRight: true },
  { ...door, id: 'D-14', wall: 'IW-13', along: 0.75, width: 0.76, toRight: true },
  { ...door, id: 'D-15', wall: 'IW-15', along: 0.8, width: 0.885 },
  { ...window, id: 'W-11', wall: 'AW-11', along: 2, width: 1.6 },
  { ...window, id: 'W-12', wall: 'AW-11', along: 5.4, width: 1.2 },
  { ...window, id: 'W-13', wall: 'AW-11', along: 9.4, width: 1.6 },
  {
    ...window,
    id: 'W-14',
    wall: 'AW-12',
    along: 5.6,
    width: 2,
    height: 2.2,
    sill: 0,
    part: 'Sliding Door',
  },
  { ...window, id: 'W-15', wall: 'AW-13', along: 2.6, width: 2 },
  { ...window, id: 'W-16', wall: 'AW-13', along: 6.45, width: 0.9 },
  { ...window, id: 'W-17', wall: 'AW-13', along: 9.9, width: 1.6 },
  { ...window, id: 'W-18', wall: 'AW-14', along: 2.2, width: 1.2 },
  { ...window, id: 'W-19', wall: 'AW-14', along: 6.2, width: 1.2 },

  {
    kind: 'slab',
    story,
    id: 'S-11',
    outline: [point(0, 0), point(12, 0), point(12, 8.4), point(0, 8.4)],
    arcs: [{ begIndex: 1, endIndex: 2, arcAngle: 0.9 }],
    holes: [rectangle(5.97, 3.5, 6.9125, 7.55)],
    top: 0,
    thickness: 0.25,
    floor: 'parquet',
  },

  {
    ...zone,
    id: '1.1',
    name: 'Landing',
    use: 'circulation',
    outline: rectangle(4.1875, 2.2575, 6.9125, 8.035),
    stamp: point(5.1, 6.3),
  },
  {
    ...zone,
    id: '1.2',
    name: 'Bedroom',
    use: 'sleeping',
    outline: rectangle(7.0875, 0.365, 11.635, 4.8425),
    stamp: point(8.1, 3.9),
  },
  {
    ...zone,
    id: '1.3',
    name: 'Dressing',
    use: 'sleeping',
    outline: rectangle(7.0875, 4.9575, 11.635, 8.035),
    stamp: point(9.4, 6.4),
  },
  {
    ...zone,
    id: '1.4',
    name: 'Room 1',
    use: 'sleeping',
    outline: rectangle(0.365, 0.365, 4.0125, 4.1425),
    stamp: point(2.75, 2.1),
  },
  {
    ...zone,
    id: '1.5',
    name: 'Room 2',
    use: 'sleeping',
    outline: rectangle(0.365, 4.2575, 4.0125, 8.035),
    stamp: point(2.75, 6.5),
  },
  {
    ...zone,
    id: '1.6',
    name: 'Bath',
    use: 'wet',
    outline: rectangle(4.1875, 0.365, 6.9125, 2.1425),
    stamp: point(5.45, 1),
  },

  {
    kind: 'railing',
    story,
    id: 'R-01',
    line: [point(5.92, 3.5), point(5.92, 7.6), point(6.9125, 7.6)],
    height: 1,
  },

  { ...object, id: 'F-41', part: 'Bed', at: point(9.9, 1.45), angle: Math.PI, size: bed },
  { ...object, id: 'F-42', part: 'Bed', at: point(1.45, 1.45), angle: Math.PI, size: { ...bed, x: 1 } },
  { ...object, id: 'F-43', part: 'Bed', at: point(1.45, 6.95), angle: 0, size: { ...bed, x: 1 } },
  { ...object, id: 'F-44', part: 'Wardrobe', at: point(8.1, 7.72), angle: 0, size: { x: 2, y: 0.6, z: 2.2 } },
  {
    ...object,
    id: 'F-45',
    part: 'Wardrobe',
    at: point(11.3, 6.5),
    angle: -Math.PI / 2,
    size: { x: 2.6, y: 0.6, z: 2.2 },
  },
  {
    ...object,
    id: 'F-46',
    part: 'Bathtub',
    at: point(6.5, 1.22),
    angle: -Math.PI / 2,
    size: { x: 1.7, y: 0.75, z: 0.55 },
  },
  {
    ...object,
    id: 'F-47',
    part: 'Toilet',
    at: point(4.5, 0.68),
    angle: Math.PI,
    size: { x: 0.38, y: 0.56, z: 0.42 },
  },
  {
    ...object,
    id: 'F-48',
    part: 'Desk',
    at: point(3.1, 0.78),
    angle: Math.PI,
    size: { x: 1.3, y: 0.7, z: 0.74 },
  },
  { ...object, id: 'F-49', part: 'Desk', at: point(3, 7.65), angle: 0, size: { x: 1.3, y: 0.7, z: 0.74 } },
];

const EAVES = 0.6;
const roof = { kind: 'roof', story: 2, pitch: (26 * Math.PI) / 180, thickness: 0.28, eaves: -0.32 } as const;
const west = -EAVES;
const east = 12 + EAVES;
const south = -EAVES;
const north = 8.4 + EAVES;
/**
 * Half the depth of the roof, which is also the horizontal distance from the end of the roof to its ridge.
 */
const run = (north - south) / 2;
const ridge = [point(west + run, 4.2), point(east - run, 4.2)] as const;

/** A hipped roof: four planes with the same pitch and the same eaves height. */
export const roofs: readonly HousePart[] = [
  { ...roof, id: 'RF-01', outline: [point(west, south), point(east, south), ridge[1], ridge[0]] },
  { ...roof, id: 'RF-02', outline: [point(east, south), point(east, north), ridge[1]] },
  { ...roof, id: 'RF-03', outline: [point(east, north), point(west, north), ridge[0], ridge[1]] },
  { ...roof, id: 'RF-04', outline: [point(west, north), point(west, south), ridge[0]] },
  {
    kind: 'column',
    story: 2,
    id: 'CH-01',
    at: point(7.5, 5.4),
    width: 0.55,
    round: false,
    bottom: 0,
    height: 3,
  },
];
