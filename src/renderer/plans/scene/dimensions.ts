import type { PlanAnnotation, PlanPoint, PlanRing, Rgb } from '../../../shared/cad/plan';
import { segmentNormal } from '../../../shared/geometry/arcs';
import { pointDistance } from '../../../shared/geometry/rings';
import type { MillimetreFactor } from '../planTypes';
import type { ElementDrawing } from './ElementDrawing';

// Sizes on paper, in millimetres.
const OVERSHOOT = 1.5;
const LONG_TICK = 2;
const SHORT_TICK = 1.2;

/**
 * Draws the dimension line, with a tick and a slash at every measured point. Returns the line, which is empty
 * if there is nothing to measure.
 */
export function drawDimension(
  into: ElementDrawing,
  annotation: PlanAnnotation,
  mm: MillimetreFactor,
  color: Rgb,
): PlanRing {
  const measured: PlanPoint[] = [];
  const ends = annotation.segments?.flatMap(({ a, b }) => [a, b]) ?? [];
  for (const point of ends) {
    if (!point) continue;
    if (!measured.some((known) => pointDistance(known, point) <= 1e-4)) measured.push(point);
  }
  const { dimLine } = annotation;
  const a = dimLine?.[0] ?? measured[0];
  const b = dimLine?.at(-1) ?? measured.at(-1);
  if (!a || !b || pointDistance(a, b) < 1e-6) return [];

  const normal = segmentNormal(a, b);
  const along = { x: normal.y * mm, y: -normal.x * mm };
  const across = { x: normal.x * mm, y: normal.y * mm };
  const line = [plus(a, along, -OVERSHOOT), plus(b, along, OVERSHOOT)];
  into.path('annotations', line, { color, weight: 0.13 });
  const slash = { x: (along.x + across.x) / Math.SQRT2, y: (along.y + across.y) / Math.SQRT2 };
  for (const point of measured.length > 0 ? measured : [a, b]) {
    into.path('annotations', [plus(point, across, LONG_TICK), plus(point, across, -SHORT_TICK)], {
      color,
      weight: 0.13,
    });
    into.path('annotations', [plus(point, slash, -SHORT_TICK), plus(point, slash, SHORT_TICK)], {
      color,
      weight: 0.35,
    });
  }
  return line;
}

function plus(point: PlanPoint, vector: PlanPoint, times: number): PlanPoint {
  return { x: point.x + vector.x * times, y: point.y + vector.y * times };
}

/** Returns the angle of the dimension texts, chosen so that they are never upside down. */
export function dimensionAngle({ angle, curves = [], dimLine }: PlanAnnotation): number {
  if (angle) return angle;
  let longest = 0;
  let direction = 0;
  for (const line of [...curves.map(({ points }) => points), dimLine ?? []]) {
    line.forEach((b, at) => {
      const a = line[at - 1];
      if (!a || pointDistance(a, b) <= longest) return;
      longest = pointDistance(a, b);
      direction = Math.atan2(b.y - a.y, b.x - a.x);
    });
  }
  if (direction > Math.PI / 2 + 1e-6) return direction - Math.PI;
  return direction <= -Math.PI / 2 + 1e-6 ? direction + Math.PI : direction;
}
