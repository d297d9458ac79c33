import { point, rectangle } from '../geometry/points';
import { house } from './house';
import type { House, HousePart } from './records';

const story = 0;
const WIDTH = 4;
const DEPTH = 5;

/** Returns one of many identical rooms: its left and lower walls, and the contents of an office. */
function room(column: number, row: number): readonly HousePart[] {
  const x = column * WIDTH;
  const y = row * DEPTH;
  const id = (kind: string) => `${kind}-${column}-${row}`;
  const wall = { kind: 'wall', story, build: 'light', height: 2.65 } as const;
  const object = { kind: 'object', story } as const;
  return [
    { ...wall, id: id('L'), a: point(x, y), b: point(x, y + DEPTH) },
    { ...wall, id: id('B'), a: point(x, y), b: point(x + WIDTH, y) },
    {
      kind: 'door',
      story,
      id: id('D'),
      wall: id('B'),
      along: 1,
      width: 0.885,
      height: 2.1,
      sill: 0,
      part: 'Door',
    },
    {
      kind: 'window',
      story,
      id: id('W'),
      wall: id('L'),
      along: 2.5,
      width: 1.4,
      height: 1.4,
      sill: 0.8,
      part: 'Window',
    },
    {
      kind: 'zone',
      story,
      id: id('Z'),
      name: 'Office',
      use: 'living',
      outline: rectangle(x + 0.0575, y + 0.0575, x + WIDTH - 0.0575, y + DEPTH - 0.0575),
      stamp: point(x + 2.6, y + 1.3),
    },
    {
      kind: 'slab',
      story,
      id: id('S'),
      top: 0,
      thickness: 0.25,
      floor: 'concrete',
      outline: rectangle(x, y, x + WIDTH, y + DEPTH),
    },
    {
      kind: 'column',
      story,
      id: id('C'),
      at: point(x, y),
      width: 0.3,
      round: false,
      bottom: 0,
      height: 2.65,
    },
    {
      ...object,
      id: id('T'),
      part: 'Desk',
      at: point(x + 2.2, y + 4.4),
      angle: 0,
      size: { x: 1.6, y: 0.8, z: 0.74 },
    },
    {
      ...object,
      id: id('H'),
      part: 'Chair',
      at: point(x + 2.2, y + 3.7),
      angle: Math.PI,
      size: { x: 0.45, y: 0.48, z: 0.85 },
    },
    {
      ...object,
      id: id('R'),
      part: 'Shelf',
      at: point(x + 3.7, y + 2.5),
      angle: -Math.PI / 2,
      size: { x: 1.8, y: 0.34, z: 2 },
    },
    { kind: 'text', story, id: id('X'), at: point(x + 0.4, y + 2), text: `${column}.${row}`, mm: 2 },
    { kind: 'line', story, id: id('N'), a: point(x + 0.4, y + 1.9), b: point(x + 1.2, y + 1.9), pen: 'thin' },
  ];
}

/**
 * Returns a building with approximately the given number of elements on a single, roughly square floor. It is
 * used for performance measurements.
 */
export function largeBuilding(elements: number): House {
  const rooms = Math.max(1, Math.round(elements / room(0, 0).length));
  const columns = Math.ceil(Math.sqrt((rooms * DEPTH) / WIDTH));
  const parts = Array.from({ length: rooms }, (_, index) =>
    room(index % columns, Math.floor(index / columns)),
  );
  return { ...house, name: 'Large Building', parts: parts.flat() };
}
