import type { OpeningBlock, PlanElement, PlanPoint, PlanRing, WallBlock } from '../../../../shared/cad/plan';
import type { ElementLookup } from '../../../plans/planTypes';
import { elementContours, straightSegment } from './contours';
import { doorHandOf } from './openings';
import { rotatePoint } from './points';

/** Points at which an element can be grabbed. */
export interface ElementHotspots {
  readonly nodes: PlanRing;
  /** Points that are drawn differently, such as the end of an open door leaf. */
  readonly special: PlanRing;
  /** Box around a text. */
  readonly outline?: PlanRing;
}

/**
 * Returns the grab points of an element. `scale` is the length of one millimetre on paper, in metres. If
 * `contour` is given, only its points are returned.
 */
export function elementHotspots(
  element: PlanElement,
  lookup?: ElementLookup,
  contour?: number,
  scale?: number,
): ElementHotspots {
  const nodesOnly = (nodes: PlanRing): ElementHotspots => ({ nodes, special: [] });
  const { wall, spline, arc, opening, dimension, levelDimension, label, text, object, column, box } = element;
  if (wall) return nodesOnly([wall.a, wall.b]);
  const straight = straightSegment(element);
  if (straight) return nodesOnly(straight);
  if (spline) return nodesOnly(spline.points);
  const contours = elementContours(element);
  if (contours.length > 0) {
    const shown = contour === undefined ? contours : contours.slice(contour, contour + 1);
    return nodesOnly(shown.flatMap(({ pts }) => pts));
  }
  if (arc) return nodesOnly(arcNodes(arc));
  const host = opening?.owner ? lookup?.get(opening.owner)?.wall : undefined;
  if (opening && host) {
    const { nodes, swing } = openingNodes(opening, host);
    return { nodes, special: swing ? [swing] : [] };
  }
  if (dimension) return nodesOnly(dimension.witnesses.map(({ onLine }) => onLine));
  if (levelDimension) return nodesOnly([levelDimension.position]);
  const frame = textBoxCorners(element, scale);
  const outline = frame && { outline: frame.corners };
  if (label) {
    const hasLeader = label.leader && label.hasLeader !== false;
    return { ...nodesOnly(hasLeader ? (label.leader ?? []) : [label.position]), ...outline };
  }
  if (text) {
    return {
      ...nodesOnly(frame ? [...frame.corners, frame.anchor, frame.centre] : [text.position]),
      ...outline,
    };
  }
  const place = object ?? column;
  if (place) return nodesOnly([place.origin]);
  if (!box) return nodesOnly([]);
  const { xMin, yMin, xMax, yMax } = box;
  return nodesOnly([
    { x: xMin, y: yMin },
    { x: xMax, y: yMin },
    { x: xMax, y: yMax },
    { x: xMin, y: yMax },
  ]);
}

/** Returns the centre, start and end of an arc. */
function arcNodes({
  origin,
  radius,
  ratio,
  angle,
  begAngle,
  endAngle,
  whole,
}: NonNullable<PlanElement['arc']>) {
  const turn = Math.abs(endAngle - begAngle);
  if (whole || turn === 0 || turn >= 2 * Math.PI - 1e-9) return [origin];
  const at = (parameter: number) => {
    const x = origin.x + radius * Math.cos(parameter);
    const y = origin.y + (radius / (ratio || 1)) * Math.sin(parameter);
    return rotatePoint({ x, y }, origin, angle);
  };
  return [origin, at(begAngle), at(endAngle)];
}

/**
 * Returns the ends and the centre of an opening on the wall's reference line, and for a door the end of its
 * open leaf.
 */
export function openingNodes(
  opening: OpeningBlock,
  { a, b }: WallBlock,
): { readonly nodes: PlanRing; readonly swing: PlanPoint | null } {
  const length = Math.hypot(b.x - a.x, b.y - a.y) || 1;
  const ux = (b.x - a.x) / length;
  const uy = (b.y - a.y) / length;
  const { centerOffset, width, kind } = opening;
  const at = (along: number) => ({ x: a.x + ux * along, y: a.y + uy * along });
  const start = at(centerOffset - width / 2);
  const centre = at(centerOffset);
  const end = at(centerOffset + width / 2);
  const { side, hinge } = doorHandOf(opening);
  const pivot = hinge === 'start' ? start : end;
  const swingLength = side === 'left' ? width : -width;
  const swing = kind === 'door' ? { x: pivot.x - uy * swingLength, y: pivot.y + ux * swingLength } : null;
  return { nodes: [start, centre, end], swing };
}

export interface TextBox {
  /** Counter-clockwise from the lower left corner, in the direction of the text. */
  readonly corners: PlanRing;
  readonly anchor: PlanPoint;
  readonly centre: PlanPoint;
}

/** Returns null for elements without text, and for texts of unknown size. */
export function textBoxCorners({ text, label }: PlanElement, scale?: number): TextBox | null {
  const written = text ?? label;
  const { boxWidth = 0, boxHeight = 0, anchor, angle } = written?.style ?? {};
  if (!written || !scale || boxWidth <= 0 || boxHeight <= 0) return null;
  const width = boxWidth * scale;
  const height = boxHeight * scale;
  const place = anchor ?? (text ? 'LeftTop' : 'LeftMiddle');
  // Handles both "LeftTop" and "TopLeft".
  const x = place.includes('Left') ? 0 : place.includes('Right') ? -width : -width / 2;
  const y = place.includes('Top') ? -height : place.includes('Bottom') ? 0 : -height / 2;
  const { position } = written;
  const at = (dx: number, dy: number) =>
    rotatePoint({ x: position.x + dx, y: position.y + dy }, position, angle ?? text?.angle ?? 0);
  return {
    corners: [at(x, y), at(x + width, y), at(x + width, y + height), at(x, y + height)],
    anchor: position,
    centre: at(x + width / 2, y + height / 2),
  };
}
