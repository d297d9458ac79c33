import { IFCBUILDINGSTOREY, IFCRELCONTAINEDINSPATIALSTRUCTURE } from 'web-ifc';
import type { IfcStorey } from '../records';
import { type IfcLines, refsOf, textOf } from './IfcLines';

export interface IfcStoreys {
  readonly storeys: readonly IfcStorey[];
  /** The place in that list, by product. What lies in a space or in another element has no storey. */
  readonly byProduct: ReadonlyMap<number, number>;
}

export function readIfcStoreys(lines: IfcLines): IfcStoreys {
  const ids = lines.idsOf(IFCBUILDINGSTOREY);
  const storeys = ids.map((id, at) => {
    const line = lines.read(id);
    return { name: textOf(line?.Name) ?? `Storey ${at + 1}`, globalId: textOf(line?.GlobalId) };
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
