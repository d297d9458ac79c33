import type { PlanBox, PlanElement, PlanPoint, PlanRing, Rgb } from '../../../shared/cad/plan';
import { type Arc, arcFromChord, segmentNormal } from '../../../shared/geometry/arcs';
import {
  circlePolygon,
  longestEdgeDirection,
  pointDistance,
  projectionInterval,
} from '../../../shared/geometry/rings';
import type { MillimetreFactor, PlanBucket, PlanStyleMaps } from '../planTypes';
import type { ElementDrawing } from './ElementDrawing';
import { boxRing } from './outlines';
import { contourOf } from './styles';

/** Draws the plan symbol that comes with a Revit family. */
export function openingSymbolLines(into: ElementDrawing, opening: PlanElement, maps: PlanStyleMaps): void {
  into.symbol('openings', opening.symbol ?? [], { ...contourOf(opening, maps), weight: 0.18 });
  if (opening.cut?.length) into.hit(opening.cut);
  else if (opening.box) into.hit([boxRing(opening.box)]);
}

/** Draws a dot in place of an element whose library part is missing. */
export function missingPartDot(
  into: ElementDrawing,
  at: PlanPoint,
  color: Rgb,
  bucket: PlanBucket,
  mmToMetres: MillimetreFactor,
): void {
  into.dot(bucket, at, color);
  into.hit([circlePolygon(at, 3 * mmToMetres, 16)]);
}

export function missingPartPoint({ opening, box }: PlanElement, owner: PlanElement): PlanPoint | null {
  const { wall } = owner;
  const length = wall ? pointDistance(wall.a, wall.b) : 0;
  if (opening && wall && !wall.arc && length > 0) {
    const { a, b, left, right } = wall;
    const { centerOffset, refSide, revealDepth = 0 } = opening;
    const aside = refSide ? left - revealDepth : revealDepth - right;
    const along = { x: (b.x - a.x) / length, y: (b.y - a.y) / length };
    return {
      x: a.x + along.x * centerOffset - along.y * aside,
      y: a.y + along.y * centerOffset + along.x * aside,
    };
  }
  return box ? centreOf(box) : null;
}

function centreOf(box: PlanBox): PlanPoint {
  return { x: (box.xMin + box.xMax) / 2, y: (box.yMin + box.yMax) / 2 };
}

/** Returns the part of a wall that an opening occupies. `w` and `h` are half its width and half its depth. */
function gapOf({ opening, box }: PlanElement, owner: PlanElement) {
  if (!opening || !box || !owner.cut?.length) return null;
  const centre = centreOf(box);
  const curve = curveOf(owner.wall);
  const along = curve ? directionOnCurve(curve, centre) : directionOf(owner);
  if (!along) return null;
  const across = { x: -along.y, y: along.x };
  const width = opening.width > 0 ? opening.width : Math.max(box.xMax - box.xMin, box.yMax - box.yMin);
  const depth = curve && owner.wall ? owner.wall.width : depthOf(box, width, along, owner.cut);
  const w = width / 2;
  const h = depth / 2;
  const place = (s: number, t: number): PlanPoint => ({
    x: centre.x + along.x * s + across.x * t,
    y: centre.y + along.y * s + across.y * t,
  });
  const ring = [place(-w, -h), place(w, -h), place(w, h), place(-w, h)];
  return { opening, width, w, h, across, place, ring };
}

/** Makes the whole area of an opening selectable, because its lines are too thin to click. */
export function openingGap(into: ElementDrawing, element: PlanElement, owner: PlanElement): void {
  const gap = gapOf(element, owner);
  if (gap) into.hit([gap.ring]);
}

/**
 * Draws a door with its swing or a window with its panes, for openings without a drawing from the CAD
 * program.
 */
export function openingSymbol(
  into: ElementDrawing,
  element: PlanElement,
  owner: PlanElement,
  maps: PlanStyleMaps,
): void {
  const gap = gapOf(element, owner);
  if (!gap) return;
  const { opening, width, w, h, across, place, ring } = gap;
  const { color } = contourOf(owner, maps);
  const line = (from: PlanPoint, to: PlanPoint, weight: number) =>
    into.path('openings', [from, to], { color, weight });

  line(place(-w, -h), place(-w, h), 0.18);
  line(place(w, -h), place(w, h), 0.18);
  if (opening.kind === 'door') {
    const face = opening.oSide === opening.refSide ? 1 : -1;
    const hinge = opening.reflected ? 1 : -1;
    const origin = place(hinge * w, face * h);
    line(origin, place(hinge * w, face * (h + width)), 0.25);
    // The leaf swings from its open position to the opposite jamb.
    const open = Math.atan2(across.y * face, across.x * face);
    const closes = face * hinge * (Math.PI / 2);
    const start = Math.min(open, open + closes);
    const end = Math.max(open, open + closes);
    into.arc('openings', { origin, radius: width, start, end }, { color, weight: 0.13 });
    line(place(-w, -h), place(w, -h), 0.1);
    line(place(-w, h), place(w, h), 0.1);
  } else {
    const inset = Math.min(0.4 * h, 0.05);
    for (const [t, weight] of [
      [-h, 0.18],
      [h, 0.18],
      [inset - h, 0.1],
      [h - inset, 0.1],
      [0, 0.13],
    ] as const) {
      line(place(-w, t), place(w, t), weight);
    }
  }
  into.hit([ring]);
}

function curveOf(wall: PlanElement['wall']): Arc | null {
  return wall?.arc ? arcFromChord(wall.a, wall.b, wall.arcAngle ?? 0) : null;
}

function directionOnCurve({ c, sweep }: Arc, at: PlanPoint): PlanPoint {
  const counterClockwise = segmentNormal(c, at);
  return sweep > 0 ? counterClockwise : { x: -counterClockwise.x, y: -counterClockwise.y };
}

/**
 * Returns the direction of a wall. Its axis is preferred, because the opening side of a door depends on the
 * direction of the wall, which an outline doesn't have.
 */
function directionOf({ wall, cut = [] }: PlanElement): PlanPoint | null {
  return longestEdgeDirection(wall ? [[wall.a, wall.b]] : cut);
}

/**
 * Returns the wall thickness at an opening. It follows from the bounding box of the opening, or else from the
 * cut of the wall.
 */
function depthOf(box: PlanBox, width: number, along: PlanPoint, cut: readonly PlanRing[]): number {
  const x = Math.abs(along.x);
  const y = Math.abs(along.y);
  const depth = y > x ? (box.xMax - box.xMin - width * x) / y : (box.yMax - box.yMin - width * y) / x;
  if (Number.isFinite(depth) && depth > 0.01) return depth;
  const thicknesses = cut
    .map((ring) => projectionInterval(ring, { x: -along.y, y: along.x }))
    .map(([from, to]) => to - from)
    .filter((extent) => extent > 0.005 && Number.isFinite(extent));
  return thicknesses.length > 0 ? Math.min(...thicknesses) : 0.2;
}
