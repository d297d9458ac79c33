import type { PlanElement, PlanPoint, PlanRing } from '../../../shared/cad/plan';
import { segmentNormal } from '../../../shared/geometry/arcs';
import { pointDistance } from '../../../shared/geometry/rings';
import { segmentIntersection } from '../snap/SnapIndex';
import { roomOutline } from './roomOutline';
import { buildRoomRaster, type RoomRaster, roomLabelAt } from './roomRaster';

/** The outline of an enclosed space. */
export interface SpaceOutline {
  readonly ring: PlanRing;
  /** Of each edge, whether it lies on the face of a wall. */
  readonly exact: readonly boolean[];
}

type Line = readonly [PlanPoint, PlanPoint];

const PARALLEL = Math.sin((3 * Math.PI) / 180);
/** A traced outline lies that many cells beside what it follows, at most. */
const REACH_CELLS = 2.5;

const isBoundary = ({ type, opening }: PlanElement) =>
  opening !== undefined || ['Wall', 'Column', 'CurtainWall', 'Railing'].includes(type);

/** Of the space that the point is in; null where that is open. */
export function spaceOutline(
  elements: readonly PlanElement[],
  point: PlanPoint,
  raster: RoomRaster = buildRoomRaster(elements, isBoundary, point),
): SpaceOutline | null {
  const label = roomLabelAt(raster, point);
  if (label <= 0 || raster.open.has(label)) return null;
  const outline = roomOutline(raster, label);
  return outline.length < 4
    ? null
    : fitToWallFaces(outline.slice(0, -1), elements, REACH_CELLS * raster.cell);
}

/** Puts the edges of a traced ring onto the wall faces that they follow. */
function fitToWallFaces(ring: PlanRing, elements: readonly PlanElement[], reach: number): SpaceOutline {
  const faces = wallFaces(elements);
  const lines = ring.map((from, at) => {
    const edge: Line = [from, ring[(at + 1) % ring.length] ?? from];
    return { edge, face: faceOf(edge, faces, reach) };
  });
  return {
    ring: ring.map((point, at) => {
      const [before, after] = [lines.at(at - 1), lines[at]];
      if (!before || !after) return point;
      return crossing(before.face ?? before.edge, after.face ?? after.edge) ?? point;
    }),
    exact: lines.map(({ face }) => face !== undefined),
  };
}

function crossing(one: Line, other: Line): PlanPoint | null {
  const ends = ([a, b]: Line) => ({ ax: a.x, ay: a.y, bx: b.x, by: b.y });
  return segmentIntersection(ends(one), ends(other), { a: true, b: true });
}

function wallFaces(elements: readonly PlanElement[]): readonly Line[] {
  return elements.flatMap(({ wall }): Line[] => {
    if (!wall || wall.arc || pointDistance(wall.a, wall.b) < 1e-6) return [];
    const { a, b, width, left = width / 2, right = width / 2 } = wall;
    const normal = segmentNormal(a, b);
    const aside = ({ x, y }: PlanPoint, way: number) => ({ x: x + normal.x * way, y: y + normal.y * way });
    return [
      [aside(a, left), aside(b, left)],
      [aside(a, -right), aside(b, -right)],
    ];
  });
}

/** The nearest face beside the middle of an edge that runs as the edge does. */
function faceOf([from, to]: Line, faces: readonly Line[], reach: number): Line | undefined {
  const length = pointDistance(from, to) || 1;
  const middle = { x: (from.x + to.x) / 2, y: (from.y + to.y) / 2 };
  let [nearest, least]: [Line | undefined, number] = [undefined, reach];
  for (const face of faces) {
    const [a, b] = face;
    const along = pointDistance(a, b);
    const [dx, dy] = [(b.x - a.x) / along, (b.y - a.y) / along];
    const turn = Math.abs(((to.x - from.x) * dy - (to.y - from.y) * dx) / length);
    const [x, y] = [middle.x - a.x, middle.y - a.y];
    const distance = Math.abs(x * dy - y * dx);
    const place = x * dx + y * dy;
    if (turn <= PARALLEL && distance < least && place > -reach && place < along + reach) {
      [nearest, least] = [face, distance];
    }
  }
  return nearest;
}
