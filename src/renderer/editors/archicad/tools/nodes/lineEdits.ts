import type { PlanDocument, PlanElement, PlanPoint } from '../../../../../shared/cad/plan';
import { pointDistance } from '../../../../../shared/geometry/rings';
import type { EditSpec } from '../../editorTypes';
import { wallReshapeSpec } from '../../edits/operations';
import { offsetOnReshapedWall } from '../../geometry/openings';
import { roundCoord, roundPoint, segmentLength } from '../../geometry/points';
import { opPoint } from '../reshape/lines';
import { sweepThrough } from './contourEdits';
import { reshapeSpec } from './elementOutline';

/** Edit of a wall, beam or line, or a text with the reason why it is impossible. */
type Reshaping = EditSpec | string;

const MIN_LENGTH = 0.01;

export type End = 'begCoordinate' | 'endCoordinate';

function openingsOf({ elements }: PlanDocument, { guid }: PlanElement) {
  return elements.flatMap((element) => {
    const { opening, type } = element;
    const isHere = opening?.owner === guid;
    return opening && isHere ? [{ id: element.guid, elementType: type, opening }] : [];
  });
}

/** Moves an end of a wall. Its doors and windows stay in place. */
export function stretchWall(
  plan: PlanDocument,
  element: PlanElement,
  end: End,
  { at, other }: { readonly at: PlanPoint; readonly other: PlanPoint },
  point: PlanPoint,
): Reshaping {
  if (pointDistance(other, point) < MIN_LENGTH) return 'A wall must be at least 10 mm long.';
  const openings = openingsOf(plan, element);
  const curve = element.wall?.arcAngle ?? 0;
  const movesStart = end === 'begCoordinate';
  if (movesStart && openings.length > 0 && (element.wall?.arc || curve)) {
    return 'A door or window hangs on this curved wall: stretch its other end.';
  }
  const length = segmentLength(other, point, curve);
  const placed = openings.map(({ id, elementType, opening }) => {
    const { centerOffset, width } = opening;
    const along = movesStart ? offsetOnReshapedWall(centerOffset, at, point, other) : centerOffset;
    return { id, elementType, width, centerOffset: along };
  });
  const isPast = placed.some(
    ({ centerOffset, width }) => centerOffset < width / 2 - 1e-6 || centerOffset > length - width / 2 + 1e-6,
  );
  if (isPast) return 'A door or window sits past that point: move it first.';
  const moved = movesStart ? placed.map(({ width, ...place }) => place) : [];
  return wallReshapeSpec(element.guid, { [end]: roundPoint(point) }, moved, 'Stretch');
}

/** Splits a straight wall or line into two that meet at the point. */
export function insertNodeOnLine(
  plan: PlanDocument,
  element: PlanElement,
  [a, b]: readonly [PlanPoint, PlanPoint],
  point: PlanPoint,
): Reshaping {
  const length = pointDistance(a, b) || 1;
  const ux = (b.x - a.x) / length;
  const uy = (b.y - a.y) / length;
  const along = (point.x - a.x) * ux + (point.y - a.y) * uy;
  if (along < MIN_LENGTH || along > length - MIN_LENGTH) {
    return `Click between the ends of the ${element.type === 'Wall' ? 'wall' : 'line'}.`;
  }
  const isTaken = openingsOf(plan, element).some(
    ({ opening }) => Math.abs(opening.centerOffset - along) < opening.width / 2,
  );
  if (isTaken) return 'A door or window is there.';
  const foot = { x: a.x + ux * along, y: a.y + uy * along };
  const cut = [
    opPoint({ x: foot.x + uy, y: foot.y - ux }),
    opPoint({ x: foot.x - uy, y: foot.y + ux }),
  ] as const;
  return { op: 'ac.geom', command: 'wallNode', line: cut, at: opPoint(point), label: 'Insert a node' };
}

/**
 * Curves a wall, or returns null if it would stay straight. Archicad's curved walls always turn left, so the
 * ends are swapped for a right turn.
 */
export function curveWall(
  plan: PlanDocument,
  element: PlanElement,
  [a, b]: readonly [PlanPoint, PlanPoint],
  point: PlanPoint,
  isTangent: boolean,
  flipped: boolean,
): Reshaping | null {
  const angle = sweepThrough(a, b, point, isTangent);
  if (angle === 0) return null;
  if (angle > 0) return reshapeSpec({ arcAngle: angle }, 'Curve a wall');
  if (openingsOf(plan, element).length > 0) {
    return 'This wall has doors or windows: curve it to its other side.';
  }
  const turned = { begCoordinate: b, endCoordinate: a, arcAngle: roundCoord(-angle), flipped: !flipped };
  return reshapeSpec(turned, 'Curve a wall');
}
