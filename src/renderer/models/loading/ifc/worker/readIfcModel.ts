import {
  IFCOPENINGELEMENT,
  IFCPRODUCT,
  IFCSPACE,
  type IfcAPI,
  type PlacedGeometry,
  type Vector,
} from 'web-ifc';
import type { Colour, IfcNews, IfcPart, IfcProduct } from '../records';
import { IfcForms } from './IfcForms';
import { IfcLines, textOf } from './IfcLines';
import { placedStoreys, readIfcStoreys } from './storeys';
import { readIfcStyles, styleForGeometry } from './styles';

/** The page builds products in less time than it takes to read them, so it never falls behind. */
const BATCH_MS = 24;

/** Posts the products of an open model as they are read, then the storeys. */
export function readIfcModel(api: IfcAPI, model: number, post: (news: IfcNews) => void): void {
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
  api.StreamAllMeshes(model, ({ expressID, geometries }) => {
    const parts = readParts(expressID, geometries);
    if (parts.length > 0) products.push({ ...describe(expressID), parts });
    done += 1;
    if (performance.now() - began > BATCH_MS) postBatch(done);
  });
  // Products without geometry were passed over.
  postBatch(total);
  // Where the reader has moved everything is known only now.
  post({ kind: 'end', storeys: placedStoreys(api, model, lines, storeys) });
}
