import type { PlanElement } from '../../../../shared/cad/plan';
import type { RevitElementDetails } from '../../../../shared/cad/revit/operations';
import { countLabel } from '../../../kit/text/text';
import type { RevitDocState, RevitOpenView, RevitRowLevel } from '../editorTypes';
import { revitElementName } from '../store/elementNames';
import { activeRevitView, revitElementsById, revitPlanForView } from '../store/readers';
import { revitRecordOfView } from './viewRows';

/** Summary of the selection, shown above the rows of the Properties palette. */
export interface ShownSelection {
  /** Details of the selected elements for which Revit has returned them. */
  readonly details: readonly RevitElementDetails[];
  /** Selected elements that are on the plan. */
  readonly elements: readonly PlanElement[];
  /** Built-in name of the category, if all elements share it. */
  readonly category: string | null;
  readonly categoryLabel: string | null;
  readonly family: string;
  readonly type: string;
  /** Id of the type, if all elements share it. */
  readonly typeId: number | null;
  readonly scope: { readonly text: string; readonly pinned: boolean };
}

type Known = Pick<
  RevitDocState,
  'selected' | 'details' | 'plan' | 'views' | 'viewPlans' | 'openViews' | 'activeViewId' | 'categories'
>;

const VIEW_FAMILIES: Readonly<Record<RevitOpenView['kind'], string>> = {
  plan: 'Floor Plan',
  ceiling: 'Ceiling Plan',
  '3d': '3D View',
  image: 'View',
};

/** Returns the value if all of them are equal, otherwise null. */
function only<Value>(values: readonly Value[]): Value | null {
  const [first = null, ...others] = new Set(values);
  return others.length === 0 ? first : null;
}

export function shownSelection(state: Known): ShownSelection {
  const view = activeRevitView(state);
  const { selected, categories } = state;
  if (selected.length === 0) {
    const record = revitRecordOfView(state, view);
    const family = (view?.kind === 'image' && record?.view_family) || VIEW_FAMILIES[view?.kind ?? 'plan'];
    return {
      details: [],
      elements: [],
      category: null,
      categoryLabel: null,
      typeId: null,
      family,
      type: record?.name || view?.title || '',
      scope: { text: 'Views (1)', pinned: false },
    };
  }
  const onPlan = revitElementsById(revitPlanForView(state), view?.story ?? null);
  const known = selected.map((id) => ({ details: state.details.get(id)?.record, element: onPlan.get(id) }));
  const details = known.flatMap((each) => each.details ?? []);
  const elements = known.flatMap(({ element }) => element ?? []);
  const [first] = elements;
  // Floor plans lack some elements that can be selected in 3D, such as ceilings.
  const names = new Set(
    known.flatMap(({ element, details: read }) => {
      if (element) return revitElementName(element) ?? element.id;
      return read ? [read.family, read.type?.name].filter(Boolean).join(': ') : [];
    }),
  );
  const typeIds = known.flatMap((each) => each.details?.type?.id ?? each.element?.typeId ?? []);
  const kind = only(
    known.flatMap(
      ({ element, details: read }) => element?.category || element?.type || read?.category?.name || [],
    ),
  );
  return {
    details,
    elements,
    typeId: only(typeIds),
    category: only(
      known.map(
        (each) =>
          each.details?.category?.builtin ||
          categories.find(({ name }) => name === each.element?.category)?.builtin ||
          null,
      ),
    ),
    categoryLabel: first?.category || details[0]?.category?.name || null,
    ...(names.size > 1
      ? { family: '<Multiple Types>', type: countLabel(names.size, 'type') }
      : {
          family: details[0]?.family || first?.family || first?.category || '',
          type: details[0]?.type?.name || first?.typeName || first?.id || '',
        }),
    scope: {
      text: `${kind ?? 'Common'} (${selected.length})`,
      pinned: details.length > 0 && details.every(({ pinned }) => pinned),
    },
  };
}

/** Returns the levels, lowest first. Until Revit has returned them, the levels of the plan are used. */
export function modelLevels({
  levels,
  plan,
}: Pick<RevitDocState, 'levels' | 'plan'>): readonly RevitRowLevel[] {
  const known =
    levels.length > 0
      ? levels.map(({ id, name, elevation_m }) => ({ id, name, elevation: elevation_m }))
      : (plan?.stories ?? []).flatMap(({ revitId, name, level }) =>
          revitId === undefined ? [] : [{ id: revitId, name, elevation: level }],
        );
  return known.toSorted((a, b) => a.elevation - b.elevation);
}
