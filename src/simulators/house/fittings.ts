import { alongCourse, courseLength } from '../geometry/curves';
import { leftOf, minus, type Point, plus, type Ring, unit } from '../geometry/points';
import type { Solid } from '../geometry/solids';
import type { PlaceInWall } from '../geometry/walls';

/** Returns the frame of a door or window with its leaf or pane, in the middle of the wall. */
export function openingFilling(
  { wall, along, width }: PlaceInWall,
  isDoor: boolean,
  bottom: number,
  top: number,
): readonly Solid[] {
  const center = (wall.left - wall.right) / 2;
  const part = (from: number, to: number, depth: number): Ring => {
    const count = Math.abs(wall.course.angle) < 1e-9 ? 1 : 6;
    const side = (left: number) =>
      Array.from(
        { length: count + 1 },
        (_, index) => alongCourse(wall.course, from + ((to - from) * index) / count, left).at,
      );
    return [...side(center - depth / 2), ...side(center + depth / 2).toReversed()];
  };
  const from = Math.max(0, along - width / 2);
  const to = Math.min(courseLength(wall.course), along + width / 2);
  const frame = 0.06;
  const bar = (outline: Ring, low: number, high: number): Solid => ({
    kind: 'prism',
    surface: 'Oak',
    outline,
    bottom: low,
    top: high,
  });
  return [
    bar(part(from, from + frame, 0.08), bottom, top),
    bar(part(to - frame, to, 0.08), bottom, top),
    bar(part(from + frame, to - frame, 0.08), top - frame, top),
    ...(isDoor ? [] : [bar(part(from + frame, to - frame, 0.08), bottom, bottom + frame)]),
    {
      kind: 'prism',
      surface: isDoor ? 'White' : 'Glass',
      outline: part(from + frame, to - frame, isDoor ? 0.04 : 0.02),
      bottom: isDoor ? bottom : bottom + frame,
      top: top - frame,
    },
  ];
}

export interface Flight {
  readonly from: Point;
  readonly to: Point;
  readonly width: number;
  readonly risers: number;
}

export function stairSteps(
  { from, to, width, risers }: Flight,
  bottom: number,
  top: number,
): readonly Solid[] {
  const count = Math.max(2, risers);
  const way = minus(to, from);
  const half = width / 2;
  const side = leftOf(unit(way));
  const rise = (top - bottom) / count;
  return Array.from({ length: count - 1 }, (_, index): Solid => {
    const start = plus(from, way, index / (count - 1));
    const stop = plus(from, way, (index + 1) / (count - 1));
    const outline = [
      plus(start, side, half),
      plus(start, side, -half),
      plus(stop, side, -half),
      plus(stop, side, half),
    ];
    const height = bottom + rise * (index + 1);
    return {
      kind: 'prism',
      surface: 'Oak',
      outline,
      bottom: Math.max(bottom, height - rise - 0.12),
      top: height,
    };
  });
}
