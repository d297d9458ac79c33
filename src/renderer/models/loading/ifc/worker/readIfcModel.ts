import {
  type FlatMesh,
  IFCOPENINGELEMENT,
  IFCOPENINGSTANDARDCASE,
  IFCPRODUCT,
  IFCSPACE,
  type IfcAPI,
  type PlacedGeometry,
  type Vector,
} from 'web-ifc';
import type { Colour, IfcNews, IfcPart, IfcProduct, IfcShare } from '../records';
import { IfcForms } from './IfcForms';
import { IfcLines, textOf } from './IfcLines';
import { placedStoreys, readIfcStoreys } from './storeys';
import { readIfcStyles, styleForGeometry } from './styles';

/** The page builds products in less time than it takes to read them, so it never falls behind. */
const BATCH_MS = 24;

/** Number of products that a reader reads in a row before the next reader's turn. */
const BLOCK = 200;

const WHOLE: IfcShare = { index: 0, of: 1 };

/** Posts the products of an open model, or a share of them, as they are read, then the storeys. */
export function readIfcModel(api: IfcAPI, model: number, post: (news: IfcNews) => void, share = WHOLE): void {
  const lines = new IfcLines(api, model);
  const styles = readIfcStyles(lines);
  const { storeys, byProduct } = readIfcStoreys(lines);

  const describe = (id: number): Omit<IfcProduct, 'parts'> => {
    const line = lines.read(id);
    const storey = byProduct.get(id);
    const { name, globalId } = (storey !== undefined && storeys[storey]) || {};
    const element = {
      id: textOf(line?.GlobalId) || String(id),
      name: textOf(line?.Name),
      type: line && api.GetNameFromTypeCode(line.type).replace(/^ifc/i, 'Ifc'),
      storey: name,
      storeyId: globalId,
    };
    return { element, storey };
  };

  const forms = new IfcForms(api, model);
  const readParts = (product: number, placed: Vector<PlacedGeometry>): readonly IfcPart[] => {
    // The reader's lists can't be iterated here, though their type says so.
    const all = Array.from({ length: placed.size() }, (_, at) => placed.get(at));
    return all.flatMap(({ geometryExpressID: item, color, flatTransformation: placement }) => {
      const form = forms.idOf(item);
      if (form === undefined) return [];
      const colour: Colour = [color.x, color.y, color.z, color.w];
      const style = styleForGeometry(styles, product, item, colour) ?? '';
      return [{ form, colour, style, placement }];
    });
  };

  // The reader counts each type for itself, and gives neither openings nor rooms.
  const total = lines.count(IFCPRODUCT) - lines.count(IFCOPENINGELEMENT) - lines.count(IFCSPACE);
  let products: IfcProduct[] = [];
  let began = performance.now();
  const postBatch = (done: number) => {
    post({ kind: 'batch', products, ...forms.take(), done, total });
    products = [];
    began = performance.now();
  };
  let done = 0;
  const take = ({ expressID, geometries }: FlatMesh) => {
    const parts = readParts(expressID, geometries);
    if (parts.length > 0) products.push({ ...describe(expressID), parts });
    done += 1;
    if (performance.now() - began > BATCH_MS) postBatch(done);
  };
  if (share.of === 1) api.StreamAllMeshes(model, take);
  else {
    const all = productsOf(api, model, lines);
    moveToFirst(api, model, all);
    const own = all.filter((_, place) => Math.floor(place / BLOCK) % share.of === share.index);
    api.StreamMeshes(model, own, take);
  }
  // Products without geometry were passed over.
  postBatch(share.of === 1 ? total : done);
  // Where the reader has moved everything is known only now.
  post({ kind: 'end', storeys: placedStoreys(api, model, lines, storeys) });
}

const UNSEEN: ReadonlySet<number> = new Set([IFCOPENINGELEMENT, IFCOPENINGSTANDARDCASE, IFCSPACE]);

/** Returns the products that `StreamAllMeshes` goes through, in the same order for every reader of the file. */
function productsOf(api: IfcAPI, model: number, lines: IfcLines): number[] {
  return api
    .GetAllTypesOfModel(model)
    .filter(({ typeID }) => api.IsIfcElement(typeID) && !UNSEEN.has(typeID))
    .flatMap(({ typeID }) => lines.idsOf(typeID))
    .sort((a, b) => a - b);
}

/** The library moves a model to the first product that it reads, so all readers have to begin with the same one. */
function moveToFirst(api: IfcAPI, model: number, products: readonly number[]): void {
  products.some((product) => {
    let hasGeometry = false;
    api.StreamMeshes(model, [product], ({ geometries }) => {
      hasGeometry = geometries.size() > 0;
    });
    return hasGeometry;
  });
}
