import type { PlanPoint, PlanRing } from '../../../../../shared/cad/plan';
import { isRecord } from '../../../../../shared/isRecord';
import { filledText, itemsOf, number, recordsInPlace } from '../../../../../shared/read';
import { elementRefs, readArchicad } from '../../archicadReads';
import type { EditSpec } from '../../editorTypes';
import { type Contour, openRing, polylineContour } from '../../geometry/contours';
import { pointValue } from '../../geometry/points';
import { contourRing, isRingInside, ringsTouch } from '../../geometry/ringChecks';

/**
 * The functions in this file read and change the outline of elements. An outline can only be changed as a
 * whole.
 */

type Fields = Readonly<Record<string, unknown>>;

interface OutlineFields {
  readonly points: string;
  readonly arcs: string;
  readonly isOpen?: true;
}

const AREA: OutlineFields = { points: 'polygonOutline', arcs: 'polygonArcs' };
const FIELDS: Readonly<Record<string, OutlineFields>> = {
  Slab: AREA,
  Roof: AREA,
  Zone: AREA,
  Hatch: { points: 'coordinates', arcs: 'arcs' },
  PolyLine: { points: 'coordinates', arcs: 'arcs', isOpen: true },
};

export const hasOutline = (type: string): boolean => type in FIELDS;

export interface ElementGeometry {
  readonly type: string;
  readonly details: Fields;
}

/** Returns null if Archicad doesn't respond or no longer has the element. */
export async function readElementGeometry(src: string, guid: string): Promise<ElementGeometry | null> {
  const answer = await readArchicad(src, 'GetDetailsOfElements', { elements: elementRefs([guid]) });
  const [entry] = recordsInPlace(answer?.detailsOfElements);
  if (!entry || entry.error || !isRecord(entry.details)) return null;
  return { type: filledText(entry.type) ?? '', details: entry.details };
}

function contourOf(points: unknown, arcs: unknown, closed: boolean): Contour {
  const ring = itemsOf(points).flatMap((point): PlanPoint[] => {
    const found = pointValue(point);
    return found ? [{ x: found.x, y: found.y }] : [];
  });
  const curves = itemsOf(arcs).flatMap((arc) => {
    const { begIndex, endIndex, arcAngle } = isRecord(arc) ? arc : {};
    const [b, e, angle] = [begIndex, endIndex, arcAngle].map(number);
    return b === undefined || e === undefined || !angle ? [] : [{ b, e, angle }];
  });
  return closed ? { pts: openRing(ring), arcs: curves, closed } : polylineContour(ring, curves);
}

const holesOf = ({ holes }: Fields): readonly Fields[] => itemsOf(holes).filter(isRecord);

/**
 * Returns the outline followed by the holes. The outline of a mesh is empty, because Archicad doesn't report
 * it. Other elements have no contours.
 */
export function contoursOf({ type, details }: ElementGeometry): readonly Contour[] {
  const fields = FIELDS[type];
  const holes = holesOf(details).map((hole) =>
    contourOf(hole.polygonOutline ?? hole.polygonCoordinates, hole.polygonArcs ?? hole.arcs, true),
  );
  if (!fields) return type === 'Mesh' ? [{ pts: [], arcs: [], closed: true }, ...holes] : [];
  return [contourOf(details[fields.points], details[fields.arcs], !fields.isOpen), ...holes];
}

export type ChangedContour = Pick<Contour, 'pts' | 'arcs'>;

const pointsOf = (pts: PlanRing, closed = true) =>
  [...pts, ...(closed ? pts.slice(0, 1) : [])].map(({ x, y }) => ({ x, y }));

const arcsOf = ({ arcs }: ChangedContour) =>
  arcs.map(({ b, angle }) => ({ begIndex: b, endIndex: b + 1, arcAngle: angle }));

const holeOf = (changed: ChangedContour) => ({
  polygonOutline: pointsOf(changed.pts),
  polygonArcs: arcsOf(changed),
});

/**
 * Returns the edit that changes one contour of an element, or the reason why the contour doesn't fit the
 * others. An index after the last contour adds a hole.
 */
export function reshapeContour(
  geometry: ElementGeometry,
  contour: number,
  changed: ChangedContour,
  label: string,
): EditSpec | string {
  return (
    holeProblem(geometry, contour, changed) ?? reshapeSpec(outlineWith(geometry, contour, changed), label)
  );
}

function outlineWith(geometry: ElementGeometry, contour: number, changed: ChangedContour): Fields {
  const { type, details } = geometry;
  const { points, arcs } = FIELDS[type] ?? AREA;
  if (contour === 0) {
    return {
      [points]: pointsOf(changed.pts, contoursOf(geometry)[0]?.closed),
      [arcs]: arcsOf(changed),
      ...('holes' in details && { holes: details.holes }),
    };
  }
  const holes: Fields[] = [...holesOf(details)];
  holes[contour - 1] = holeOf(changed);
  return { [points]: details[points], [arcs]: details[arcs] ?? [], holes };
}

/** Returns the fields of an outline without one of its holes. */
export function outlineWithoutHole({ type, details }: ElementGeometry, contour: number): Fields {
  const holes = holesOf(details).filter((_, at) => at !== contour - 1);
  const fields = FIELDS[type];
  if (!fields) return { holes };
  return { [fields.points]: details[fields.points], [fields.arcs]: details[fields.arcs] ?? [], holes };
}

function holeProblem(geometry: ElementGeometry, contour: number, changed: ChangedContour): string | null {
  const [outline, ...holes] = contoursOf(geometry).map(contourRing);
  const ring = contourRing({ ...changed, closed: true });
  if (contour === 0) {
    return holes.every((hole) => isRingInside(hole, ring)) ? null : 'This would cut through a hole.';
  }
  if (outline && !isRingInside(ring, outline)) return 'A hole must stay inside the outline.';
  const touches = holes.some((hole, at) => at !== contour - 1 && ringsTouch(ring, hole));
  return touches ? 'A hole cannot touch another hole.' : null;
}

export const reshapeSpec = (fields: Fields, label: string): EditSpec => ({
  op: 'ac.geom',
  command: 'setGeometry',
  fields,
  label,
});
