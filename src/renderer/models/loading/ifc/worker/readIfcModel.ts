import {
  type FlatMesh,
  IFCCURTAINWALL,
  IFCOPENINGELEMENT,
  IFCOPENINGSTANDARDCASE,
  IFCROOF,
  IFCSLAB,
  IFCSPACE,
  IFCSPATIALZONE,
  IFCVOIDINGFEATURE,
  IFCWALL,
  IFCWALLSTANDARDCASE,
  type IfcAPI,
  type PlacedGeometry,
  type Vector,
} from 'web-ifc';
import type { Point3 } from '../../../../../shared/records/look';
import { distanceToMove } from '../../distanceToMove';
import type { Colour, IfcMessage, IfcPart, IfcProduct, IfcShare } from '../records';
import { hasBody, isPlace } from './bodies';
import { IfcGeometries } from './IfcGeometries';
import { IfcLines, listOf, textOf } from './IfcLines';
import { northOf } from './north';
import { POSITION, placedStoreys, readIfcStoreys, zeroOfBuilding } from './storeys';
import { readIfcStyles, styleForGeometry } from './styles';
import { readTriangleColours } from './triangleColours';

/**
 * Time in ms between two batches. The page builds products faster than they are read, so batches don't pile
 * up.
 */
const BATCH_MS = 24;

/** Number of neighbouring products that the same reader reads in a row. */
const RUN = 10;

const WHOLE: IfcShare = { index: 0, of: 1 };

/** Posts the products of an open model, or a share of them, while reading them. Posts the storeys last. */
export function readIfcModel(
  api: IfcAPI,
  model: number,
  post: (message: IfcMessage) => void,
  share = WHOLE,
): void {
  const lines = new IfcLines(api, model);
  const styles = readIfcStyles(lines);
  const triangleColours = readTriangleColours(lines);
  const { storeys, storeyOf } = readIfcStoreys(lines);

  const describe = (id: number, line = lines.read(id)): Omit<IfcProduct, 'parts'> => {
    const storey = storeyOf(id);
    const { name, globalId } = (storey !== undefined && storeys[storey]) || {};
    const element = {
      id: textOf(line?.GlobalId) || String(id),
      name: textOf(line?.Name),
      type: line && api.GetNameFromTypeCode(line.type).replace(/^ifc/i, 'Ifc'),
      storey: name,
      storeyId: globalId,
    };
    return { lineId: id, element, storey };
  };

  const all = productsOf(api, model, lines);
  // The first product may be a survey point far from the building, but hardly one in the middle of the file is.
  const middle = Math.floor(all.length / 2);
  const [x, y, z] = firstPlace(api, model, [...all.slice(middle), ...all.slice(0, middle)]);
  const [zeroX, zeroY, zeroZ] = zeroOfBuilding(api, model, lines);
  // The origin must not depend on single products, or else a new version of the file would appear elsewhere.
  const originNear = (position: number, zero: number) =>
    distanceToMove(distanceToMove(position - zero) === 0 ? zero : position);
  const originX = originNear(x, zeroX);
  const originY = distanceToMove(y - zeroY);
  const originZ = originNear(z, zeroZ);
  const shift = [originX, zeroY + originY, originZ] as const;

  const geometries = new IfcGeometries(api, model);
  const readParts = (product: number, placed: Vector<PlacedGeometry>): readonly IfcPart[] => {
    return listOf(placed).flatMap(({ geometryExpressID: item, color, flatTransformation }) => {
      // A single part at an impossible place would make the whole model invisible.
      if (!flatTransformation.every(Number.isFinite)) return [];
      const ownColours = triangleColours.get(item);
      const colour: Colour = [color.x, color.y, color.z, color.w];
      const style = styleForGeometry(styles, product, item, colour) ?? '';
      const placement = flatTransformation.map((value, at) => value - (shift[at - POSITION] ?? 0));
      return Array.from(geometries.partsOf(item, ownColours), ([index, geometryId]) => ({
        geometryId,
        colour: ownColours?.colours[index] ?? colour,
        style,
        placement,
      }));
    });
  };

  const own = all.filter((_, index) => Math.floor(index / RUN) % share.of === share.index);
  let products: IfcProduct[] = [];
  let began = performance.now();
  const postBatch = (done: number) => {
    post({ kind: 'batch', products, ...geometries.take(), done, total: all.length });
    products = [];
    began = performance.now();
  };
  const drawn = new Set<number>();
  let done = 0;
  const take = ({ expressID, geometries }: FlatMesh) => {
    const parts = readParts(expressID, geometries);
    if (parts.length > 0) {
      products.push({ ...describe(expressID), parts });
      drawn.add(expressID);
    }
    done += 1;
    if (performance.now() - began > BATCH_MS) postBatch(done);
  };
  for (const id of wholeBuildingFirst(own, lines)) readMesh(api, model, id, take);
  // The library skips products without geometry.
  for (const id of own) {
    if (drawn.has(id)) continue;
    const line = lines.read(id);
    const isShapeless = !hasBody(lines, line);
    if (isShapeless && isPlace(line)) continue;
    products.push({ ...describe(id, line), parts: [], isShapeless });
  }
  postBatch(own.length);
  post({
    kind: 'end',
    storeys: placedStoreys(api, model, lines, storeys, shift[1]),
    frameOrigin: [originX, -originZ, originY],
    roomCount: lines.idsOf(IFCSPACE).length,
    zoneCount: lines.idsOf(IFCSPATIALZONE).length,
    north: northOf(api, model, lines),
  });
}

const UNSEEN: ReadonlySet<number> = new Set([
  IFCOPENINGELEMENT,
  IFCOPENINGSTANDARDCASE,
  IFCSPACE,
  IFCSPATIALZONE,
  // These bodies cut holes and notches into steel parts.
  IFCVOIDINGFEATURE,
]);

/** Returns the ids of all products that may be drawn, in the same order for every reader of the file. */
function productsOf(api: IfcAPI, model: number, lines: IfcLines): number[] {
  return api
    .GetAllTypesOfModel(model)
    .filter(({ typeID }) => api.IsIfcElement(typeID) && !UNSEEN.has(typeID))
    .flatMap(({ typeID }) => lines.idsOf(typeID))
    .sort((a, b) => a - b);
}

/** Calls `take` with the geometry of a product, unless the library can't build it because of a wrong reference. */
function readMesh(api: IfcAPI, model: number, product: number, take: (mesh: FlatMesh) => void): void {
  try {
    api.StreamMeshes(model, [product], take);
  } catch (error) {
    // The library throws exceptions of WebAssembly. After an `Error`, its memory may be damaged.
    if (error instanceof Error) throw error;
  }
}

/** Returns the place of the first product that has geometry and a possible place, with Y up. */
function firstPlace(api: IfcAPI, model: number, products: readonly number[]): Point3 {
  let place: readonly number[] = [];
  products.some((product) => {
    readMesh(api, model, product, ({ geometries }) => {
      const matrix = geometries.size() > 0 ? geometries.get(0).flatTransformation : [];
      if (matrix.every(Number.isFinite)) place = matrix.slice(POSITION);
    });
    return place.length > 0;
  });
  const [x = 0, y = 0, z = 0] = place;
  return [x, y, z];
}

/** Types whose products show the shape of a building. */
const SHELL_TYPES = [IFCSLAB, IFCROOF, IFCWALL, IFCWALLSTANDARDCASE, IFCCURTAINWALL];

/**
 * Sorts products so that the first ones show the whole building: its shell comes first, and neighbours are
 * far apart. In the order of the file, a preview would begin with a single room.
 */
function wholeBuildingFirst(products: readonly number[], lines: IfcLines): number[] {
  const shell = new Set(SHELL_TYPES.flatMap((type) => lines.idsOf(type)));
  const rankOf = (product: number, index: number) => {
    // A random number from 0 to 1 that is the same each time the file is read.
    const random = Math.abs(Math.sin(index) * 10_000) % 1;
    return shell.has(product) ? random : random + 1;
  };
  return products
    .map((product, index) => ({ product, rank: rankOf(product, index) }))
    .sort((a, b) => a.rank - b.rank)
    .map(({ product }) => product);
}
