import {
  IFCBRIDGE,
  IFCBRIDGEPART,
  IFCBUILDING,
  IFCBUILDINGSTOREY,
  IFCEXTERNALSPATIALELEMENT,
  IFCFACILITY,
  IFCFACILITYPART,
  IFCFACILITYPARTCOMMON,
  IFCMARINEFACILITY,
  IFCMARINEPART,
  IFCRAILWAY,
  IFCRAILWAYPART,
  IFCROAD,
  IFCROADPART,
  IFCSITE,
} from 'web-ifc';
import { type IfcLine, type IfcLines, refsOf, textOf } from './IfcLines';

const PLACES: ReadonlySet<number> = new Set([
  IFCBRIDGE,
  IFCBRIDGEPART,
  IFCBUILDING,
  IFCBUILDINGSTOREY,
  IFCEXTERNALSPATIALELEMENT,
  IFCFACILITY,
  IFCFACILITYPART,
  IFCFACILITYPARTCOMMON,
  IFCMARINEFACILITY,
  IFCMARINEPART,
  IFCRAILWAY,
  IFCRAILWAYPART,
  IFCROAD,
  IFCROADPART,
  IFCSITE,
]);

/** Whether a line stands for a place instead of an element. Some places have a shape, such as the terrain of a site. */
export const isPlace = (line: IfcLine | undefined): boolean => line !== undefined && PLACES.has(line.type);

/** Types of representations that consist of points, lines, texts or boxes. */
const WITHOUT_BODY =
  /^(?:point|curve|segment|geometric(?:curve)?set|annotation|text|fillarea|boundingbox|lightsource|vertex|edge|path)/i;

/** Maximum number of nested shapes that are followed. Faulty files contain shapes that consist of themselves. */
const MAPPING_LEVELS = 4;

/** Whether a file describes the body of a product, and not only its axis, for example. */
export function hasBody(lines: IfcLines, product: IfcLine | undefined): boolean {
  const follow = (ids: readonly number[], attribute: string) =>
    ids.flatMap((id) => refsOf(lines.read(id)?.[attribute]));
  const isBody = (id: number, levels = MAPPING_LEVELS): boolean => {
    const shape = lines.read(id);
    const type = textOf(shape?.RepresentationType) ?? '';
    if (type !== 'MappedRepresentation' || levels === 0) return !WITHOUT_BODY.test(type);
    const mapped = follow(follow(refsOf(shape?.Items), 'MappingSource'), 'MappedRepresentation');
    return mapped.some((source) => isBody(source, levels - 1));
  };
  return follow(refsOf(product?.Representation), 'Representations').some((id) => isBody(id));
}
