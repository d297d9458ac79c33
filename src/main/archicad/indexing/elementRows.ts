import type { PlanElement, PlanPoint, PlanRing } from '../../../shared/cad/plan';
import { numberOr } from '../../../shared/read';
import type { IndexEntity, IndexGeometry, IndexShape } from '../../modelIndex/batch';
import { ringOf } from '../values';
import type { Fields } from './ArchicadCommandSession';
import type { Quantities } from './parameters';
import type { RelationRow } from './relations';
import { catalogueId } from './values';

/* These functions convert elements of a plan to rows of an index. */

const KINDS: Readonly<Record<string, string>> = {
  Zone: 'room',
  GridElement: 'grid',
  Group: 'group',
  Hotlink: 'link',
  ...kind('view', 'CutPlane Elevation InteriorElevation Detail Worksheet'),
  ...kind(
    'annotation',
    `Text Label Dimension LevelDimension RadialDimension AngleDimension Hatch Line Arc Circle PolyLine Spline
      Hotspot ChangeMarker`,
  ),
};

function kind(name: string, types: string): Readonly<Record<string, string>> {
  return Object.fromEntries(types.split(/\s+/).map((type) => [type, name]));
}

export const elementKind = (type: string): string => KINDS[type] ?? 'element';

/** Returns additional fields that depend on the type of the element. */
export function planElementIndexFields(element: PlanElement): Fields {
  const { drawIndex, zone, opening, column, beam, object } = element;
  const plate = element.slab ?? element.roof;
  const text = element.text?.text ?? element.label?.text;
  return {
    drawIndex,
    ...(zone && { number: zone.number, zoneName: zone.name }),
    ...(opening && {
      width: opening.width,
      height: opening.height,
      sillHeight: opening.sillHeight,
      libPart: opening.libPart ?? null,
    }),
    ...(column && {
      width: column.width,
      depth: column.depth,
      height: column.height,
      circle: column.circle,
    }),
    ...(beam && { width: beam.width, height: beam.height }),
    ...(plate && { thickness: plate.thickness, level: plate.level }),
    ...(object && { libPart: object.libPart ?? null, dimensions: object.dimensions }),
    ...(text && { text }),
  };
}

/** Returns the id of the composite, profile or library part that the element is made of. */
export function elementTypeRef(element: PlanElement): string | null {
  const { composite, profile } = element;
  return (
    catalogueId('comp', composite) ?? catalogueId('profile', profile) ?? libraryPart(element)?.id ?? null
  );
}

/** Returns the library part of an object, door or window. Archicad doesn't list the parts that a project uses. */
export function libraryPart({ object, opening }: PlanElement): IndexEntity | null {
  const name = object?.libPart ?? opening?.libPart;
  return name ? { id: `lib:${name}`, kind: 'type', class: 'LibraryPart', name } : null;
}

export function elementGeometry(
  id: string,
  element: PlanElement,
  details: Fields,
  quantities: Quantities | undefined,
  face: number | null,
): IndexGeometry {
  const { box, type } = element;
  return {
    id,
    bbox: box ? [box.xMin, box.yMin, box.zMin, box.xMax, box.yMax, box.zMax] : null,
    elevation: box?.zMin ?? null,
    loc: locationOf(element, details),
    length: measured(quantities, 'length', 'centerLength', 'referenceLineLength'),
    // The area that Archicad reports for a wall is the one that it covers on the floor plan.
    area: face ?? (type === 'Wall' ? null : measured(quantities, 'netArea', 'area', 'floorPlanArea')),
    volume: elementVolume(quantities),
  };
}

export function elementVolume(quantities: Quantities | undefined): number | null {
  const core = measured(quantities, 'coreVolume');
  const veneer = measured(quantities, 'veneerVolume');
  const veneered = core === null && veneer === null ? null : (core ?? 0) + (veneer ?? 0);
  return measured(quantities, 'volume', 'grossVolume') ?? veneered;
}

/** Returns the first of the named quantities that Archicad reports. */
const measured = (quantities: Quantities | undefined, ...names: readonly string[]): number | null =>
  names.map((name) => quantities?.values.get(name)).find((value) => value !== undefined) ?? null;

function locationOf(element: PlanElement, details: Fields): IndexGeometry['loc'] {
  const { column, object, beam, line, polyline } = element;
  const z = element.box?.zMin ?? null;
  const point = (at: PlanPoint, height: number | null) => [at.x, at.y, height ?? 0];
  const straight = (from: PlanPoint, to: PlanPoint, height: number | null) => ({
    kind: 'line',
    from: point(from, height),
    to: point(to, height),
  });
  const curve = (points: PlanRing) => ({ kind: 'curve', points: points.map((at) => point(at, z)) });
  if (column) return { kind: 'point', at: point(column.origin, column.z), rotation: column.angle };
  if (object) return { kind: 'point', at: point(object.origin, z), rotation: object.angle };
  if (beam) return straight(beam.begin, beam.end, beam.z);
  if (line) return straight(line.begin, line.end, z);
  if (polyline && polyline.points.length >= 2) return curve(polyline.points);
  const [from, to] = ringOf([details.begCoordinate, details.endCoordinate]);
  if (from && to && Math.abs(numberOr(details.arcAngle, 0)) <= 1e-9) return straight(from, to, z);
  const referenceLine = ringOf(details.referenceLine);
  return referenceLine.length >= 2 ? curve(referenceLine) : null;
}

export function elementShapes(id: string, element: PlanElement): readonly IndexShape[] {
  const { zone, slab, roof, mesh, hatch, box } = element;
  const area = zone ?? slab ?? roof ?? mesh ?? hatch;
  if (!area) return [];
  const z = (slab ?? roof ?? mesh)?.level ?? box?.zMin ?? 0;
  const role = zone ? 'boundary' : 'footprint';
  return [area.outline, ...area.holes].flatMap((ring, loop) =>
    ring.length < 3 ? [] : [{ id, role, loop, points: ring.map(({ x, y }) => [x, y, z]) }],
  );
}

export function elementRelationRows(
  id: string,
  element: PlanElement,
  group: string | null,
): readonly RelationRow[] {
  const { opening, material, zone, type, parent, dimension, levelDimension } = element;
  const row = (rel: string, to: string | null | undefined, data: Fields | null = null): RelationRow[] =>
    to ? [[id, rel, to, data]] : [];
  const measured = [...(dimension?.witnesses.map(({ base }) => base) ?? []), levelDimension?.owner];
  return [
    ...row('hosted_by', opening?.owner ?? (type === 'Opening' ? parent : null)),
    ...row('other', catalogueId('mat', material), { rel: 'material' }),
    ...row('other', catalogueId('zonecat', zone?.category), { rel: 'zone_category' }),
    ...row('in_group', group),
    ...row('tags', type === 'Label' ? parent : null),
    ...[...new Set(measured)].flatMap((base) => row('dimension_ref', base)),
  ];
}
