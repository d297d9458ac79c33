import type {
  PlanBox,
  PlanElement,
  PlanOutline,
  PlanPoint,
  PlanRing,
  WallBlock,
} from '../../../shared/cad/plan';
import { arcOffsetBand, expandArcs, segmentBand, segmentNormal } from '../../../shared/geometry/arcs';
import { circlePolygon, orientedRectangle, pointDistance } from '../../../shared/geometry/rings';

/** Types that are drawn as their bounding box if no outline is known. */
const BOXY_TYPES: ReadonlySet<string> = new Set(['Wall', 'Morph', 'Shell', 'CurtainWall', 'Railing']);

/** Returns the outline and its holes with arcs converted to points. Empty if the outline has no area. */
export function areaRings({ outline, holes, arcs, holeArcs }: PlanOutline): PlanRing[] {
  const outer = expandArcs(outline, arcs, true);
  if (outer.length < 3) return [];
  const inner = holes.map((hole, at) => expandArcs(hole, holeArcs?.[at], true));
  return [outer, ...inner.filter(({ length }) => length >= 3)];
}

export function boxRing({ xMin, yMin, xMax, yMax }: Omit<PlanBox, 'zMin' | 'zMax'>): PlanPoint[] {
  return [
    { x: xMin, y: yMin },
    { x: xMax, y: yMin },
    { x: xMax, y: yMax },
    { x: xMin, y: yMax },
  ];
}

/** Returns the area that an element covers in the plan. */
export function outlineRingsOf(element: PlanElement): readonly PlanRing[] {
  const { column, cut, box, type } = element;
  // Archicad exports the outline of a round column with too few corners.
  if (column?.circle && column.width > 0) return [circlePolygon(column.origin, column.width / 2)];
  if (cut?.length) return cut;
  const rings = detailRings(element);
  return rings.length === 0 && box && BOXY_TYPES.has(type) ? [boxRing(box)] : rings;
}

function detailRings(element: PlanElement): PlanRing[] {
  const { slab, roof, mesh, column, beam, object, type } = element;
  const area = slab ?? roof ?? mesh;
  if (area) return areaRings(area);
  if (column) return [orientedRectangle(column.origin, column.width, column.depth, column.angle)];
  if (beam) return [segmentBand(beam.begin, beam.end, beam.width)];
  if (object) {
    return [orientedRectangle(object.origin, object.dimensions.x, object.dimensions.y, object.angle)];
  }
  const wall = type === 'Wall' ? wallOutline(element) : null;
  return wall ? [wall] : [];
}

/** Returns null for a curtain wall and for a wall with incomplete data. */
function wallOutline({ wall, wallPolygon }: PlanElement): PlanRing | null {
  if (wallPolygon) {
    const outline = expandArcs(wallPolygon.outline, wallPolygon.arcs, true);
    if (outline.length >= 3) return outline;
  }
  if (!wall || wall.curtain) return null;
  const { a, b, width, left = width / 2, right = width / 2 } = wall;
  return left + right > 0 && pointDistance(a, b) > 0 ? wallBand(wall) : null;
}

/** Returns the area between the faces of a wall, without gaps for its doors and windows. */
export function wallBand({ a, b, width, arc, arcAngle, ...faces }: WallBlock): PlanRing {
  // Some programs don't report the positions of the faces. The wall is then centred on its axis.
  const { left = width / 2, right = width / 2 } = faces;
  const curved = arc && arcAngle ? arcOffsetBand(a, b, arcAngle, left, right) : [];
  if (curved.length > 0) return curved;
  const { x, y } = segmentNormal(a, b);
  const beside = (point: PlanPoint, by: number) => ({ x: point.x + x * by, y: point.y + y * by });
  return [beside(a, left), beside(b, left), beside(b, -right), beside(a, -right)];
}
