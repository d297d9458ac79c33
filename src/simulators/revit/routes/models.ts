import { existsSync, writeFileSync } from 'node:fs';
import { isAbsolute, join } from 'node:path';
import { type BridgeRequest, Refusal } from '../../frame/bridge';
import { numberOf, recordOf, textOf } from '../../frame/values';
import { type GlbElement, glbFile } from '../../geometry/glb';
import { type Document, placedElements } from '../Document';
import { categories, type Element } from '../elements';
import type { Revit } from '../Revit';
import { solidsOf } from '../shapes';
import { documentIn, type Route, read } from './route';

type Fields = Readonly<Record<string, unknown>>;

function nodesOf(document: Document, elements: readonly Element[]): readonly GlbElement[] {
  return elements.flatMap((element) => {
    const solids = solidsOf(document, element);
    if (solids.length === 0) return [];
    const { id, category, level } = element;
    const type = document.typeOf(element);
    const extras = {
      id,
      name: element.name || type?.name,
      family: type?.family,
      type: type?.name,
      category: categories[category].name,
      level: document.elements.get(level ?? -1)?.name,
    };
    return [{ name: String(id), extras, solids }];
  });
}

/**
 * Returns the output folder and the name of the file. Throws if the folder doesn't exist or the name is
 * invalid.
 */
function outputOf(body: Fields) {
  const { dir, prefix } = recordOf(body.output);
  const folder = textOf(dir);
  const name = textOf(prefix, 'model');
  if (!isAbsolute(folder) || !existsSync(folder) || !/^[\w-]+$/.test(name)) {
    throw new Refusal(400, 'bad_request', 'output needs a folder that is there, and a name');
  }
  return { folder, name, file: join(folder, `${name}.glb`) };
}

/**
 * Returns the bounds of a page. Geometry is exported in pages, because Revit can do nothing else during the
 * export.
 */
function pageOf(elements: readonly unknown[], { cursor, limit }: Fields) {
  const to = Math.min(elements.length, Number(textOf(cursor, '0')) + numberOf(limit, 150));
  const done = to >= elements.length;
  return { to, done, next_cursor: done ? null : String(to) };
}

function exportModel(document: Document, body: Fields) {
  const { folder, name, file } = outputOf(body);
  const elements = placedElements(document);
  const { to, done, next_cursor } = pageOf(elements, body);
  const progress = { done: to, total: elements.length };
  writeFileSync(join(folder, `${name}.progress.json`), JSON.stringify(progress));
  if (done) writeFileSync(file, glbFile(nodesOf(document, elements)));
  return { revision: document.revision, progress, next_cursor, done, ...(done && { glb: { file } }) };
}

function exportChanged(document: Document, ids: readonly unknown[], body: Fields) {
  const { name, file } = outputOf(body);
  const { to, done, next_cursor } = pageOf(ids, body);
  const page = ids.slice(Number(textOf(body.cursor, '0')), to).map((id) => numberOf(id, -1));
  const has = (id: number) => document.elements.has(id);
  const nodes = nodesOf(
    document,
    ids.flatMap((id) => document.elements.get(numberOf(id, -1)) ?? []),
  );
  const drawn = new Set(nodes.map(({ extras }) => extras.id));
  if (done && nodes.length > 0) writeFileSync(file, glbFile(nodes));
  return {
    revision: document.revision,
    next_cursor,
    done,
    ids_with_nodes: page.filter((id) => drawn.has(id)),
    ids_empty: page.filter((id) => has(id) && !drawn.has(id)),
    ids_missing: page.filter((id) => !has(id)),
    ...(done && nodes.length > 0 && { glb: { file: `${name}.glb` } }),
  };
}

export const modelRoutes: Readonly<Record<string, Route>> = {
  'snapshot/3d': read((revit: Revit, request: BridgeRequest) => {
    const document = documentIn(revit, request);
    const { element_ids: ids } = request.body;
    return Array.isArray(ids)
      ? exportChanged(document, ids, request.body)
      : exportModel(document, request.body);
  }, 'POST'),
};
