import { dot, minus, type Point, plus, type Ring, turned, unit } from '../../geometry/points';
import type { Corner } from '../../geometry/solids';
import type { Document } from '../Document';
import type { Element, Shape } from '../elements';

export interface Motion {
  readonly to: (at: Point) => Point;
  /** Angle of rotation, counter-clockwise. */
  readonly turn: number;
  readonly rise: number;
}

export const movedBy = (by: Point, rise = 0): Motion => ({ to: (at) => plus(at, by), turn: 0, rise });

export const turnedBy = (turn: number, around: Point): Motion => ({
  turn,
  rise: 0,
  to: (at) => turned(at, turn, around),
});

/** Moves an element. Doors and windows slide along their wall and can't leave it. */
export function moved(document: Document, element: Element, motion: Motion): Element {
  const { shape, host } = element;
  if (shape.kind !== 'opening') return { ...element, shape: movedShape(shape, motion) };
  const wall = host === null ? undefined : document.elements.get(host)?.shape;
  if (wall?.kind !== 'wall') return element;
  const way = unit(minus(wall.b, wall.a));
  const shift = dot(minus(motion.to(wall.a), wall.a), way);
  const { along, sill } = shape;
  return { ...element, shape: { ...shape, along: along + shift, sill: sill + motion.rise } };
}

function movedShape(shape: Exclude<Shape, { kind: 'opening' }>, { to, turn, rise }: Motion): Shape {
  const ring = (points: Ring): Ring => points.map(to);
  const corner = (at: Corner): Corner => ({ ...to(at), z: at.z + rise });
  switch (shape.kind) {
    case 'wall':
      return { ...shape, a: to(shape.a), b: to(shape.b), bottom: shape.bottom + rise };
    case 'beam':
      return { ...shape, a: to(shape.a), b: to(shape.b), top: shape.top + rise };
    case 'grid':
      return { ...shape, a: to(shape.a), b: to(shape.b) };
    case 'run': {
      const { shift } = shape;
      const ends = { a: corner(shape.a), b: corner(shape.b) };
      return { ...shape, ...ends, ...(shift && { shift: { ...turned(shift, turn), z: shift.z } }) };
    }
    case 'fitting':
      return { ...shape, at: corner(shape.at), angle: shape.angle + turn };
    case 'plate':
      return {
        ...shape,
        outline: ring(shape.outline),
        holes: shape.holes.map(ring),
        top: shape.top + rise,
      };
    case 'roof':
      return { ...shape, corners: shape.corners.map(corner) };
    case 'room':
      return { ...shape, at: to(shape.at), outline: ring(shape.outline) };
    case 'column':
    case 'object':
      return { ...shape, at: to(shape.at), angle: shape.angle + turn, bottom: shape.bottom + rise };
    case 'stair': {
      const flights = shape.flights.map((flight) => ({
        ...flight,
        from: to(flight.from),
        to: to(flight.to),
      }));
      return { ...shape, flights, bottom: shape.bottom + rise };
    }
    case 'railing':
      return { ...shape, line: ring(shape.line), bottom: (shape.bottom ?? 0) + rise };
    case 'spot':
      return { ...shape, at: to(shape.at), leader: ring(shape.leader ?? []) };
    case 'text':
    case 'tag':
      return { ...shape, at: to(shape.at) };
    case 'lines':
      return { ...shape, points: ring(shape.points) };
    case 'region':
      return { ...shape, outline: ring(shape.outline), holes: (shape.holes ?? []).map(ring) };
    case 'cloud':
      return { ...shape, outline: ring(shape.outline) };
    case 'dimension':
      return { ...shape, points: ring(shape.points), line: to(shape.line), way: turned(shape.way, turn) };
    case 'level':
      return { ...shape, elevation: shape.elevation + rise };
    case 'view':
      return shape;
  }
}
