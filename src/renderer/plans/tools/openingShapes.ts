import type { PlanPoint } from '../../../shared/cad/plan';
import { pointDistance } from '../../../shared/geometry/rings';
import type { OpeningPlacement } from '../rooms/wallHits';
import type { PreviewShape } from './previewShapes';

/**
 * How a door is hung: the side of the wall to which it opens, seen along the wall, and the end with the
 * hinges.
 */
export interface DoorHand {
  readonly side: 'left' | 'right';
  readonly hinge: 'start' | 'end';
}

const MARKER_PX = 18;

export const DOOR_HANDS: readonly DoorHand[] = [
  { side: 'left', hinge: 'start' },
  { side: 'left', hinge: 'end' },
  { side: 'right', hinge: 'start' },
  { side: 'right', hinge: 'end' },
];

const signOf = ({ side }: DoorHand) => (side === 'left' ? 1 : -1);

/**
 * Returns the local coordinate system of an opening. `at` takes distances from its centre, along the wall and
 * across it.
 */
function frameOf({ hit, along, width }: OpeningPlacement) {
  const { a, b, el } = hit;
  const { left = hit.width / 2, right = hit.width / 2 } = el.wall ?? {};
  const length = pointDistance(a, b);
  const d = { x: (b.x - a.x) / length, y: (b.y - a.y) / length };
  const n = { x: -d.y, y: d.x };
  const at = (forth: number, aside: number): PlanPoint => {
    const distance = along + forth;
    const off = (left - right) / 2 + aside;
    return { x: a.x + d.x * distance + n.x * off, y: a.y + d.y * distance + n.y * off };
  };
  return { d, n, at, half: width / 2, face: (left + right) / 2 };
}

export const scaled = ({ x, y }: PlanPoint, by: number): PlanPoint => ({ x: x * by, y: y * by });
const sum = (a: PlanPoint, b: PlanPoint): PlanPoint => ({ x: a.x + b.x, y: a.y + b.y });

/** Returns the shorter arc between two directions. */
function arcBetween(center: PlanPoint, r: number, from: PlanPoint, to: PlanPoint): PreviewShape {
  const end = Math.atan2(to.y, to.x);
  const turned = Math.atan2(from.y, from.x) - end;
  const start = end + turned - 2 * Math.PI * Math.round(turned / (2 * Math.PI));
  return { kind: 'arc', center, r, start: Math.min(start, end), end: Math.max(start, end) };
}

/**
 * Returns the preview of a door or window. `turnsReveal` is set only while the user chooses the side of the
 * reveal, which a line then marks.
 */
export function openingShapes(
  kind: 'door' | 'window',
  placement: OpeningPlacement,
  hand: DoorHand,
  turnsReveal?: boolean,
): readonly PreviewShape[] {
  const { d, n, at, half, face } = frameOf(placement);
  const side = signOf(hand);
  const across = (aside: number): PreviewShape => ({
    kind: 'path',
    points: [at(-half, aside), at(half, aside)],
  });
  const corners = [at(-half, -face), at(half, -face), at(half, face), at(-half, face), at(-half, -face)];
  const shapes: PreviewShape[] = [{ kind: 'poly', rings: [corners] }];
  if (kind === 'window') shapes.push(across(0), across(-face / 2), across(face / 2));
  else {
    const isAtStart = hand.hinge === 'start';
    const hinge = at(isAtStart ? -half : half, side * face);
    const open = scaled(n, side);
    shapes.push(
      { kind: 'path', points: [hinge, sum(hinge, scaled(open, placement.width))] },
      arcBetween(hinge, placement.width, scaled(d, isAtStart ? 1 : -1), open),
    );
  }
  if (turnsReveal !== undefined) shapes.push(across(turnsReveal ? -side * face : side * face));
  return shapes;
}

/** Returns an arrow outside a corner of the opening. It represents one way to hang the door. */
export function handMarker(
  placement: OpeningPlacement,
  hand: DoorHand,
  scale: number,
): readonly PreviewShape[] {
  const { d, n, at, half, face } = frameOf(placement);
  const sign = hand.hinge === 'start' ? -1 : 1;
  const side = signOf(hand);
  const r = MARKER_PX / scale;
  const corner = at(sign * half, side * face);
  const outwards = scaled(d, sign);
  const aside = scaled(n, side);
  const tip = sum(corner, scaled(aside, r));
  const barb = (turn: number) => sum(tip, scaled(sum(outwards, scaled(aside, turn)), 0.35 * r));
  return [arcBetween(corner, r, outwards, aside), { kind: 'path', points: [barb(1), tip, barb(-1)] }];
}
