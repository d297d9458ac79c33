import type { Point } from './element';

export interface Size {
  readonly width: number;
  readonly height: number;
}

const BESIDE = { x: 22, y: 50 };
const MARGIN = 12;

/** Returns a position below and to the right of the point, or on the other side if there is no room. */
export function chipPlace(point: Point, chip: Size, room: Size): Point {
  const along = (at: number, beside: number, length: number, end: number) =>
    at + beside + length > end - MARGIN ? Math.max(MARGIN, at - length - MARGIN) : at + beside;
  return {
    x: along(point.x, BESIDE.x, chip.width, room.width),
    y: along(point.y, BESIDE.y, chip.height, room.height),
  };
}
