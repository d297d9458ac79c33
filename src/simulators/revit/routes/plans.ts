import { type BridgeRequest, Refusal } from '../../frame/bridge';
import { itemsOf, numberOf, textOf } from '../../frame/values';
import type { Document } from '../Document';
import type { Element } from '../elements';
import { isShown, type PlanView, planRecord } from '../planRecords';
import type { Revit } from '../Revit';
import { changedWith } from '../shapes';
import { documentIn, type Route, read } from './route';

type Fields = Readonly<Record<string, unknown>>;

const CUT = { floor: 1.2, ceiling: 2.3 } as const;

const sheetOf = (document: Document, view: Element | null) => {
  const shape = view?.shape;
  const sheet = shape?.kind === 'view' && shape.sheet ? document.elements.get(shape.sheet) : undefined;
  return sheet?.shape.kind === 'view' ? { number: sheet.shape.number ?? '', name: sheet.name } : null;
};

/**
 * Returns the plan of a level through the requested view, or through the first view of the requested kind.
 */
export function planOf(document: Document, level: Element, { view_kind, view_ids }: Fields): PlanView {
  const kind = view_kind === 'ceiling' ? 'ceiling' : 'floor';
  const type = kind === 'ceiling' ? 'CeilingPlan' : 'FloorPlan';
  const views = document
    .views()
    .filter(({ level: own, shape }) => own === level.id && shape.type === type && !shape.isTemplate);
  const wanted = itemsOf(view_ids);
  const view = views.find(({ id }) => wanted.includes(id)) ?? views[0] ?? null;
  return { level, view, kind, cut: document.elevationOf(level.id) + CUT[kind] };
}

function header(document: Document, { level, view, kind, cut }: PlanView) {
  const elevation = document.elevationOf(level.id);
  return {
    id: level.id,
    name: level.name,
    elevation_m: elevation,
    project_elevation_m: elevation,
    cut_z_m: cut,
    view_id: view?.id ?? null,
    view_name: view?.name ?? null,
    view_kind: kind,
    scale: view?.shape.kind === 'view' ? view.shape.scale : null,
    sheet: sheetOf(document, view),
  };
}

const shown = new WeakMap<
  Document,
  { readonly counter: number; readonly lists: Map<string, readonly Element[]> }
>();

/**
 * Returns the elements that a plan shows. The list is cached, so that it is computed only once for all pages.
 */
function shownOn(document: Document, plan: PlanView): readonly Element[] {
  let known = shown.get(document);
  if (known?.counter !== document.counter) {
    known = { counter: document.counter, lists: new Map() };
    shown.set(document, known);
  }
  const key = `${plan.level.id} ${plan.kind} ${plan.view?.id}`;
  const list =
    known.lists.get(key) ?? [...document.elements.values()].filter((each) => isShown(document, each, plan));
  known.lists.set(key, list);
  return list;
}

function levelPage(document: Document, body: Fields) {
  const { level_ids, cursor, limit } = body;
  const level = document.levels().find(({ id }) => Array.isArray(level_ids) && level_ids.includes(id));
  if (!level) throw new Refusal(404, 'not_found', 'There is no such level');
  const plan = planOf(document, level, body);
  const all = plan.view === null && plan.kind === 'ceiling' ? [] : shownOn(document, plan);
  const from = Number(textOf(cursor, '0'));
  const to = from + numberOf(limit, 300);
  return {
    revision: document.revision,
    ...(from === 0 && { plan: { levels: [header(document, plan)] } }),
    elements: all.slice(from, to).map((element) => planRecord(document, element, plan)),
    warnings: [],
    stats: { level_done: Math.min(to, all.length), level_total: all.length },
    next_cursor: to < all.length ? String(to) : null,
  };
}

/**
 * Returns the ids of elements whose appearance depends on an element, for example its doors, or the walls
 * that it is joined to.
 */
const alsoChanged = (document: Document, element: Element): readonly number[] =>
  [...document.hostedBy(element.id), ...changedWith(document, element)].map(({ id }) => id);

function givenIds(document: Document, ids: readonly unknown[], body: Fields) {
  const elementOf = (id: unknown) => document.elements.get(numberOf(id, -1)) ?? [];
  const requested = ids.flatMap(elementOf);
  const expanded = [...new Set(requested.flatMap((element) => alsoChanged(document, element)))].filter(
    (id) => !ids.includes(id),
  );
  const plans = document.levels().map((level) => planOf(document, level, body));
  const records = [...requested, ...expanded.flatMap(elementOf)].flatMap((element) => {
    const seen = plans.filter((plan) => isShown(document, element, plan));
    const { view, level } = element;
    // Annotations on other views are included as well, with the id of the view that contains them.
    const own = plans.find((plan) => plan.level.id === level);
    const isElsewhere = seen.length === 0 && view !== null && body.view_ids === undefined;
    return (isElsewhere && own ? [own] : seen).map((plan) => ({
      plan,
      record: planRecord(document, element, plan),
    }));
  });
  const touched = new Set(records.map(({ plan }) => plan));
  const requestedLevels = new Set(
    requested.filter(({ shape }) => shape.kind === 'level').map(({ id }) => id),
  );
  return {
    revision: document.revision,
    levels: plans
      .filter((plan) => touched.has(plan) || requestedLevels.has(plan.level.id))
      .map((plan) => header(document, plan)),
    level_index: plans.map(({ level, view }) => ({
      id: level.id,
      name: level.name,
      elevation_m: document.elevationOf(level.id),
      view_id: view?.id ?? null,
    })),
    elements: records.map(({ record }) => record),
    expanded,
  };
}

function readPlan(revit: Revit, request: BridgeRequest) {
  const document = documentIn(revit, request);
  // Older bridges always read a level through its first view.
  const { view_ids, ...rest } = request.body;
  const body = revit.phase >= 5 ? request.body : rest;
  if (body.cut_mode === 'exact' && !revit.cutsExactly) {
    throw new Refusal(400, 'bad_request', 'There is no cut_mode "exact"');
  }
  return Array.isArray(body.ids) ? givenIds(document, body.ids, body) : levelPage(document, body);
}

export const planRoutes: Readonly<Record<string, Route>> = {
  levels: read((revit, request) => {
    const document = documentIn(revit, request);
    const views = document.views().filter(({ shape }) => shape.type === 'FloorPlan');
    return {
      levels: document.levels().map(({ id, name, shape }) => ({
        id,
        name,
        elevation_m: shape.elevation,
        project_elevation_m: shape.elevation,
        plan_view_ids: views.filter(({ level }) => level === id).map((view) => view.id),
      })),
    };
  }),
  views: read((revit, request) => {
    const document = documentIn(revit, request);
    return {
      views: document.views().map((view) => {
        const { type, scale, isTemplate, number } = view.shape;
        const placed = sheetOf(document, view);
        const isSheet = type === 'DrawingSheet';
        return {
          id: view.id,
          name: view.name,
          type,
          is_template: isTemplate,
          level_id: view.level,
          scale,
          is_active: document.activeView === view.id,
          detail_level: 'Medium',
          discipline: 'Architectural',
          view_family: type,
          sheet: isSheet ? { number, name: view.name } : placed,
          placed_on: placed && { sheet_number: placed.number, sheet_name: placed.name },
        };
      }),
    };
  }),
  'snapshot/plan': read(readPlan, 'POST'),
};
