import { numberOf, recordOf, textOf } from '../../frame/values';
import { contains, type Point, type Ring } from '../../geometry/points';
import { regionAround } from '../../geometry/regions';
import type { Document } from '../Document';
import type { Element } from '../elements';
import { outlineOf } from '../shapes';
import { type Maker, refuse, requiredElement, requiredPoint } from './making';

const DEFAULT_HEIGHT = 2.5;

function enclosedRegion(document: Document, level: number, at: Point): Ring {
  const walls = [...document.elements.values()].filter(
    (element) => element.shape.kind === 'wall' && element.level === level,
  );
  return regionAround(
    walls.map((wall) => outlineOf(document, wall)),
    at,
  );
}

const roomMaker =
  (category: 'OST_Rooms' | 'OST_MEPSpaces', usual: string): Maker =>
  (document, data) => {
    const level = requiredElement(document, data.level, 'level');
    const at = requiredPoint(data.point, 'point');
    const { ROOM_UPPER_LEVEL, ROOM_UPPER_OFFSET, ROOM_LOWER_OFFSET } = recordOf(data.parameters);
    const upper =
      ROOM_UPPER_LEVEL === undefined ? level : requiredElement(document, ROOM_UPPER_LEVEL, 'level');
    const between = document.elevationOf(upper.id) - document.elevationOf(level.id);
    const height = between + numberOf(ROOM_UPPER_OFFSET, DEFAULT_HEIGHT) - numberOf(ROOM_LOWER_OFFSET);
    if (height <= 0) throw refuse('The upper limit must be above the base of the room', 'failed');
    const name = textOf(data.name, usual);
    const values = { ROOM_NAME: name, ROOM_NUMBER: textOf(data.number) };
    // Revit also creates rooms that aren't in an enclosed region. The caller decides whether to accept them.
    const shape = { kind: 'room', at, outline: enclosedRegion(document, level.id, at) } as const;
    return [document.add({ category, level: level.id, name, values, shape })];
  };

export const roomMakers: Readonly<Record<string, Maker>> = {
  Room: roomMaker('OST_Rooms', 'Room'),
  Space: roomMaker('OST_MEPSpaces', 'Space'),
};

/** Returns the warnings that Revit reports when it creates a room. */
export function roomWarnings(
  document: Document,
  { id, category, level, shape, values }: Element,
): readonly string[] {
  if (shape.kind !== 'room') return [];
  const others = [...document.elements.values()].filter(
    (other) => other.category === category && other.id !== id,
  );
  const overlaps = others.some(
    (other) =>
      other.shape.kind === 'room' && other.level === level && contains(shape.outline, other.shape.at),
  );
  const isDouble = others.some((other) => other.values.ROOM_NUMBER === values.ROOM_NUMBER);
  const what = category === 'OST_Rooms' ? 'Rooms' : 'Spaces';
  return [
    ...(overlaps ? [`Multiple ${what} are in the same enclosed region.`] : []),
    ...(isDouble ? [`${what} have duplicate "Number" values.`] : []),
  ];
}
