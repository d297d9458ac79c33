import type { BridgeRequest } from '../../frame/bridge';
import { itemsOf, numberOf, recordOf, recordsOf, textOf } from '../../frame/values';
import { type Document, placedElements } from '../Document';
import { detailsOf } from '../details';
import { categories, type Element, isCategory } from '../elements';
import { revisions } from '../operations/lookups';
import { typeParametersOf } from '../parameters';
import { documentIn, type Route, read } from './route';

type Fields = Readonly<Record<string, unknown>>;

const countIn = (document: Document, category: string): number =>
  placedElements(document).filter((element) => element.category === category).length;

const listIn = (value: unknown): readonly string[] =>
  typeof value === 'string' ? value.split(',').filter((entry) => entry !== '') : [];

function brief({ id, uniqueId, category, name, level, type, values }: Element) {
  return {
    id,
    unique_id: uniqueId,
    level_id: level,
    type_id: type,
    name,
    category: { builtin: category, name: categories[category].name },
    mark: values.ALL_MODEL_MARK ?? null,
  };
}

/** Returns the details with all parameters, or only with the requested ones. */
function withParameters(details: ReturnType<typeof detailsOf>, wanted: unknown): Fields {
  if (!Array.isArray(wanted)) return details;
  const parameters = Object.entries(details.parameters).filter(
    ([key, { name }]) => wanted.includes(key) || wanted.includes(name),
  );
  return { ...details, parameters: Object.fromEntries(parameters) };
}

const revisionRecord = ({ id, sequence, name }: (typeof revisions)[number]) => ({
  id,
  name,
  parameters: {
    PROJECT_REVISION_SEQUENCE_NUM: { value: sequence },
    PROJECT_REVISION_REVISION_NUM: { value: String(sequence), display: String(sequence) },
    PROJECT_REVISION_REVISION_DESCRIPTION: { value: name },
  },
});

/** Returns the elements that match all fields of a filter. */
function queried(document: Document, filter: Fields): readonly Element[] {
  const wanted = [filter.category, filter.categories].flat().filter((entry) => entry !== undefined);
  const { level = filter.level_id, type = filter.type_id, class: ofClass } = filter;
  const idOf = (value: unknown) => numberOf(recordOf(value).id ?? value, -1);
  return placedElements(document).filter(
    (element) =>
      (wanted.length === 0 ||
        wanted.some((entry) => textOf(recordOf(entry).builtin ?? entry) === element.category)) &&
      (ofClass === undefined || ofClass === categories[element.category].class) &&
      (level === undefined || idOf(level) === element.level) &&
      (type === undefined || idOf(type) === element.type),
  );
}

const annotations: ReadonlySet<string> = new Set([
  'OST_Grids',
  'OST_Levels',
  'OST_TextNotes',
  'OST_Dimensions',
  'OST_SpotElevations',
  'OST_Views',
  'OST_Sheets',
]);

export const elementRoutes: Readonly<Record<string, Route>> = {
  categories: read((revit, request) => {
    const document = documentIn(revit, request);
    return {
      categories: Object.entries(categories).map(([builtin, { name }]) => ({
        builtin,
        name,
        type: annotations.has(builtin) || builtin.endsWith('Tags') ? 'Annotation' : 'Model',
        ...(request.query.counts !== undefined && { count: countIn(document, builtin) }),
      })),
    };
  }),
  types: read((revit, request) => {
    const { category, class: ofClass, categories: several } = request.query;
    const wanted = [...listIn(category), ...listIn(several)];
    const isWanted = (id: keyof typeof categories) =>
      (wanted.length === 0 || wanted.includes(id) || wanted.includes(categories[id].name)) &&
      (ofClass === undefined || `${categories[id].class}Type` === ofClass);
    return {
      types: documentIn(revit, request)
        .types.filter((type) => isWanted(type.category))
        .map(({ id, name, family, category: builtin, dims, placement, isDefault }) => ({
          id,
          name,
          family,
          category: { builtin, name: categories[builtin].name },
          dims,
          placement,
          is_default: isDefault,
          shape: dims.diameter_m ? 'Round' : null,
        })),
    };
  }),
  inventory: read((revit, request) => {
    const document = documentIn(revit, request);
    const counts = Object.keys(categories).map((builtin) => ({ builtin, count: countIn(document, builtin) }));
    return { categories: counts.filter(({ count }) => count > 0), levels: document.levels().length };
  }),
  elements: read((revit, request) => {
    const { category, limit } = request.query;
    const document = documentIn(revit, request);
    const found = queried(document, { ...(isCategory(textOf(category)) && { category }) });
    return { elements: found.slice(0, Number(limit ?? 1000)).map(brief), total: found.length };
  }),
  transforms: read(() => ({
    project_base_point: [0, 0, 0],
    survey_point: [0, 0, 0],
    true_north_deg: 0,
  })),
  'elements/details': read((revit, request) => {
    const document = documentIn(revit, request);
    const { ids, parameters } = request.body;
    const wanted = itemsOf(ids).map(Number);
    const elements = wanted.flatMap((id) => document.elements.get(id) ?? []);
    const types = document.types.filter(({ id }) => wanted.includes(id));
    return {
      elements: [
        ...elements.map((element) => withParameters(detailsOf(document, element), parameters)),
        ...types.map((type) => ({ id: type.id, name: type.name, parameters: typeParametersOf(type) })),
      ],
      revision: document.revision,
    };
  }, 'POST'),
  'elements/query': read((revit, request: BridgeRequest) => {
    const { filter = request.body, limit, parameters } = request.body;
    const document = documentIn(revit, request);
    if (request.body.class === 'Revision') {
      return {
        elements: revisions.map(revisionRecord),
        total: revisions.length,
        revision: document.revision,
      };
    }
    const found = recordsOf([filter]).flatMap((each) => queried(document, each));
    return {
      elements: found
        .slice(0, numberOf(limit, 1000))
        .map((element) =>
          parameters === undefined
            ? brief(element)
            : withParameters(detailsOf(document, element), parameters),
        ),
      total: found.length,
      revision: document.revision,
    };
  }, 'POST'),
};
