import { IFCBUILDING, IFCBUILDINGSTOREY, IFCRELCONTAINEDINSPATIALSTRUCTURE, type IfcAPI } from 'web-ifc';
import type { IfcStorey } from '../records';
import { type IfcLines, numberOf, refsOf, textOf } from './IfcLines';
import { lengthUnit } from './lengthUnit';

export interface IfcStoreys {
  readonly storeys: readonly StoreyLine[];
  /** Index of each product's storey. Products in a space or in another element have none. */
  readonly byProduct: ReadonlyMap<number, number>;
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
  const places = new Map(ids.map((id, at) => [id, at]));
  const byProduct = new Map<number, number>();
  for (const id of lines.idsOf(IFCRELCONTAINEDINSPATIALSTRUCTURE)) {
    const line = lines.read(id);
    const place = refsOf(line?.RelatingStructure).map((structure) => places.get(structure))[0];
    if (place === undefined) continue;
    for (const product of refsOf(line?.RelatedElements)) byProduct.set(product, place);
  }
  return { storeys, byProduct };
}

const UP = 14;
/** Tolerance in the file's unit. */
const SAME_HEIGHT = 1e-6;
/** Index of the vertical shift in the matrix by which the reader moves a model. That matrix has Y up. */
const MOVED_UP = 13;

/**
 * Returns the height of the building's zero level in metres, in the model as the reader returns it. The reader
 * moves the model to the first product that it reads, so this must be called after reading one.
 */
export function zeroOfBuilding(api: IfcAPI, model: number, lines: IfcLines): number {
  const placement = lines.idsOf(IFCBUILDING).flatMap((id) => refsOf(lines.read(id)?.ObjectPlacement))[0];
  const height = placement === undefined ? 0 : (api.GetWorldTransformMatrix(model, placement)[UP] ?? 0);
  return height * lengthUnit(lines) + (api.GetCoordinationMatrix(model)[MOVED_UP] ?? 0);
}

/** Returns the storeys with their heights above `zero`, a height in the model as the reader returns it. */
export function placedStoreys(
  api: IfcAPI,
  model: number,
  lines: IfcLines,
  storeys: readonly StoreyLine[],
  zero: number,
): readonly IfcStorey[] {
  const heightOf = (placement: number | undefined) =>
    placement === undefined ? undefined : api.GetWorldTransformMatrix(model, placement)[UP];
  const places = storeys.map(({ placement }) => heightOf(placement));
  // Some programs place all storeys at the zero level of the building and only state their heights.
  const isPlaced = storeys.some(({ placement }, at) => {
    const [parent] = placement === undefined ? [] : refsOf(lines.read(placement)?.PlacementRelTo);
    return Math.abs((places[at] ?? 0) - (heightOf(parent) ?? 0)) > SAME_HEIGHT;
  });
  const unit = lengthUnit(lines);
  const moved = (api.GetCoordinationMatrix(model)[MOVED_UP] ?? 0) - zero;
  return storeys.map(({ name, globalId, height = 0 }, at) => {
    const place = places[at];
    const elevation = place === undefined ? undefined : (isPlaced ? place : place + height) * unit + moved;
    return { name, globalId, elevation };
  });
}
