import { alongCourse } from '../../geometry/curves';
import { band, leftOf, type Point, plus, type Ring, turnedRectangle } from '../../geometry/points';
import { PENS } from '../attributes';
import type { Element, Project } from '../Project';
import { type Fields, guidOf, numberOf, pointOf, recordOf, textOf } from '../values';
import { arc, hatch, line, path } from './primitives';
import { type Place, placeOf } from './shapes';
import { wallBody } from './walls';

/** Draws the two jambs that every door and window has. */
function jambs({ wall, along, width }: Place): readonly Fields[] {
  return [along - width / 2, along + width / 2].map((at) =>
    line(
      alongCourse(wall.course, at, wall.left).at,
      alongCourse(wall.course, at, -wall.right).at,
      PENS.contour,
    ),
  );
}

/**
 * Draws a door. `oSide` means that it opens to the left of its wall. It is hinged at the start of the opening
 * if `reflected` has the same value.
 */
function drawDoor(place: Place, { oSide, reflected }: Fields): readonly Fields[] {
  const { wall, along, width } = place;
  const isLeft = oSide === true;
  const sense = isLeft ? 1 : -1;
  const end = isLeft === (reflected === true) ? -1 : 1;
  const face = isLeft ? wall.left : -wall.right;
  const hinge = alongCourse(wall.course, along + (end * width) / 2, face);
  const tip = plus(hinge.at, leftOf(hinge.way), sense * width);
  const other = alongCourse(wall.course, along - (end * width) / 2, face).at;
  const angleOf = (at: Point) => Math.atan2(at.y - hinge.at.y, at.x - hinge.at.x);
  // Arcs always run counter-clockwise, whichever way the door opens.
  const swing = sense * end > 0 ? [angleOf(tip), angleOf(other)] : [angleOf(other), angleOf(tip)];
  const [from = 0, to = 0] = swing;
  const leaf = band([hinge.at, tip], 0.04);
  return [
    ...jambs(place),
    ...hatch([leaf], { doFrame: true, contourPen: PENS.contour }),
    arc(hinge.at, width, from, to, PENS.thin),
  ];
}

function drawWindow(place: Place, details: Fields): readonly Fields[] {
  const { wall, along, width } = place;
  const across = (left: number, from = along - width / 2, to = along + width / 2): Ring => {
    const count = Math.abs(wall.course.angle) < 1e-9 ? 1 : 12;
    return Array.from(
      { length: count + 1 },
      (_, index) => alongCourse(wall.course, from + ((to - from) * index) / count, left).at,
    );
  };
  const depth = wall.left + wall.right;
  const reveal = Math.min(numberOf(details.revealDepthOffset, 0.1), depth / 2);
  const frame = Math.min(0.08, depth / 3);
  // The reveal is measured from the left face of the wall or, if `refSide` is false, from the right one.
  const outer = details.refSide === false ? reveal + frame - wall.right : wall.left - reveal;
  const isSliding = textOf(recordOf(details.libPart).name) === 'Sliding Door';
  const panes = isSliding
    ? [
        across(outer - frame * 0.3, along - width / 2, along + 0.05),
        across(outer - frame * 0.7, along - 0.05, along + width / 2),
      ]
    : [across(outer - frame / 2)];
  return [
    ...jambs(place),
    path(across(wall.left), PENS.thin),
    path(across(-wall.right), PENS.thin),
    path(
      [...across(outer), ...across(outer - frame).toReversed(), ...across(outer).slice(0, 1)],
      PENS.contour,
    ),
    ...panes.map((pane) => path(pane, PENS.contour)),
  ];
}

export function drawOpening(project: Project, element: Element): readonly Fields[] {
  const place = placeOf(project, element);
  if (!place) return [];
  return element.type === 'Door' ? drawDoor(place, element.details) : drawWindow(place, element.details);
}

/**
 * Draws an opening as an empty rectangle with a cross. It is as deep as its wall, or 1 m in slabs and roofs.
 */
export function drawHole(project: Project, { details }: Element): readonly Fields[] {
  const at = pointOf(details.point);
  const host = project.elements.get(guidOf(details.ownerElementId) ?? '');
  if (!at || !host) return [];
  const wall = wallBody(host);
  const { a, b } = wall?.course ?? { a: at, b: at };
  const angle = Math.atan2(b.y - a.y, b.x - a.x);
  const middle = wall
    ? plus(at, leftOf({ x: Math.cos(angle), y: Math.sin(angle) }), (wall.left - wall.right) / 2)
    : at;
  return crossedFrame(turnedRectangle(middle, 1, wall ? wall.left + wall.right : 1, angle));
}

export function drawSkylight(_project: Project, { details }: Element): readonly Fields[] {
  const at = pointOf(details.position);
  if (!at) return [];
  const width = numberOf(details.width, 0.8);
  const height = numberOf(details.height, 0.8);
  const pane = turnedRectangle(at, width - 0.12, height - 0.12, 0);
  return [
    ...hatch([turnedRectangle(at, width, height, 0)], { doFrame: true, contourPen: PENS.contour }),
    path([...pane, ...pane.slice(0, 1)], PENS.thin),
  ];
}

function crossedFrame(ring: Ring): readonly Fields[] {
  const [a, b, c, d] = ring;
  return [
    ...hatch([ring], { doFrame: true, contourPen: PENS.contour }),
    ...(a && b && c && d ? [line(a, c, PENS.thin), line(b, d, PENS.thin)] : []),
  ];
}
