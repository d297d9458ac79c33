import {
  IFCBUILDING,
  IFCBUILDINGSTOREY,
  IFCRELAGGREGATES,
  IFCRELCONTAINEDINSPATIALSTRUCTURE,
  type IfcAPI,
} from 'web-ifc';
import type { Point3 } from '../../../../../shared/records/look';
import type { IfcStorey } from '../records';
import { type IfcLines, numberOf, refsOf, textOf } from './IfcLines';
import { lengthUnit } from './lengthUnit';

export interface IfcStoreys {
  readonly storeys: readonly StoreyLine[];
  /**
   * Returns the index of a product's storey. Parts of another element and the contents of a room belong to the
   * storey of that element or room.
   */
  readonly storeyOf: (product: number) => number | undefined;
}

export interface StoreyLine extends Omit<IfcStorey, 'elevation'> {
  readonly placement: number | undefined;
  /** Height above the zero level of the building, in the file's unit. */
  readonly height: number | undefined;
}

export function readIfcStoreys(lines: IfcLines): IfcStoreys {
  const ids = lines.idsOf(IFCBUILDINGSTOREY);
  const storeys = ids.map((id, at): StoreyLine => {
    const line = lines.read(id);
    return {
      name: textOf(line?.Name) ?? `Storey ${at + 1}`,
      globalId: textOf(line?.GlobalId),
      placement: refsOf(line?.ObjectPlacement)[0],
      height: numberOf(line?.Elevation),
    };
  });
  const indexes = new Map(ids.map((id, at) => [id, at]));
  const parents = readParents(lines);
  const storeyOf = (product: number): number | undefined => {
    // Faulty files contain elements that are parts of themselves.
    const passed = new Set<number>();
    for (let at: number | undefined = product; at !== undefined && !passed.has(at); at = parents.get(at)) {
      const storey = indexes.get(at);
      if (storey !== undefined) return storey;
      passed.add(at);
    }
    return undefined;
  };
  return { storeys, storeyOf };
}

/** Returns the place that contains each element, or else the element or place that it is a part of. */
function readParents(lines: IfcLines): ReadonlyMap<number, number> {
  const parents = new Map<number, number>();
  const add = (type: number, parent: string, children: string) => {
    for (const id of lines.idsOf(type)) {
      const line = lines.read(id);
      const [to] = refsOf(line?.[parent]);
      if (to === undefined) continue;
      for (const child of refsOf(line?.[children])) parents.set(child, to);
    }
  };
  add(IFCRELAGGREGATES, 'RelatingObject', 'RelatedObjects');
  add(IFCRELCONTAINEDINSPATIALSTRUCTURE, 'RelatingStructure', 'RelatedElements');
  return parents;
}

/** Index of the first of the three numbers in a matrix that move a shape. */
export const POSITION = 12;
const UP = 14;
/** Tolerance in the file's unit. */
const SAME_HEIGHT = 1e-6;

/** Returns the zero point of the building in metres, with Y up. */
export function zeroOfBuilding(api: IfcAPI, model: number, lines: IfcLines): Point3 {
  const placement = lines.idsOf(IFCBUILDING).flatMap((id) => refsOf(lines.read(id)?.ObjectPlacement))[0];
  const matrix = placement === undefined ? [] : api.GetWorldTransformMatrix(model, placement);
  const [x = 0, y = 0, z = 0] = matrix.slice(POSITION);
  const unit = lengthUnit(lines);
  return [x * unit, z * unit, -y * unit];
}

/** Returns the storeys with their heights above `zero`, a height in metres. */
export function placedStoreys(
  api: IfcAPI,
  model: number,
  lines: IfcLines,
  storeys: readonly StoreyLine[],
  zero: number,
): readonly IfcStorey[] {
  const heightOf = (placement: number | undefined) =>
    placement === undefined ? undefined : api.GetWorldTransformMatrix(model, placement)[UP];
  const places = storeys.map(({ placement }) => {
    const [parent] = placement === undefined ? [] : refsOf(lines.read(placement)?.PlacementRelTo);
    const place = heightOf(placement);
    return { place, isRaised: Math.abs((place ?? 0) - (heightOf(parent) ?? 0)) > SAME_HEIGHT };
  });
  // Some programs place all storeys at the zero level of the building and only state their heights.
  const arePlaced = places.some(({ isRaised }) => isRaised);
  const unit = lengthUnit(lines);
  return storeys.map(({ name, globalId, height }, at) => {
    const { place, isRaised = false } = places[at] ?? {};
    // A storey at the zero level may be there, or its height may just be missing.
    const isUnknown = place === undefined || (height === undefined && !isRaised);
    const elevation = isUnknown ? undefined : (arePlaced ? place : place + (height ?? 0)) * unit - zero;
    return { name, globalId, elevation };
  });
}
