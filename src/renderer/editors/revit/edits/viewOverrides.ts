import { union } from '../../kit/ids';
import type { RevitDocState, RevitDocStore, RevitEditor, RevitEditsController } from '../editorTypes';
import { activeRevitView, activeViewOverrides, revitPlanForView, viewTitle } from '../store/readers';

type Ids = readonly string[];

type Overriding = Pick<
  RevitEditsController,
  | ('hideElements' | 'isolateElements' | 'hideCategory' | 'isolateCategory')
  | ('unhideElements' | 'resetOverrides' | 'toggleReveal' | 'openImageView')
>;

/** Hides and isolates elements in this tab only. Revit's own views stay unchanged. */
export function createViewOverrides(store: RevitDocStore, model: RevitEditor['model']): Overriding {
  const state = () => store.getState();
  const inView = (change: (viewId: string) => void) => {
    const view = activeRevitView(state());
    if (view) change(view.id);
  };
  const withIds =
    (change: (viewId: string, ids: Ids) => void, idsOf = (ids: Ids) => ids) =>
    (ids: Ids = state().selected) => {
      if (ids.length > 0) inView((viewId) => change(viewId, idsOf(ids)));
    };
  const members = (ids: Ids) => categoryMembers(state(), ids, model);
  const hide = (viewId: string, ids: Ids) => state().hideInView(viewId, ids);
  const isolate = (viewId: string, ids: Ids) => state().isolateInView(viewId, ids);

  return {
    hideElements: withIds(hide),
    isolateElements: withIds(isolate),
    hideCategory: withIds(hide, members),
    isolateCategory: withIds(isolate, members),
    unhideElements(ids) {
      const { selected } = state();
      const meant = ids ?? (selected.length > 0 ? selected : activeViewOverrides(state()).hidden);
      if (meant.length > 0) inView((viewId) => state().unhideInView(viewId, meant));
    },
    resetOverrides: () => inView((viewId) => state().resetOverrides(viewId)),
    toggleReveal: () => inView((viewId) => state().setReveal(viewId, !activeViewOverrides(state()).reveal)),
    openImageView: (view) =>
      state().openView({
        id: `view:${view.id}`,
        kind: 'image',
        story: null,
        viewId: view.id,
        viewType: view.type,
        title: viewTitle(view),
      }),
  };
}

/** Returns the given elements, and all others in the active view that share a category with them. */
function categoryMembers(state: RevitDocState, ids: Ids, model: RevitEditor['model']): Ids {
  const view = activeRevitView(state);
  const story = view?.story ?? null;
  const drawn = (revitPlanForView(state)?.elements ?? []).flatMap((element) =>
    story === null || element.story === story ? [{ id: element.guid, category: element.category }] : [],
  );
  // Plans lack some elements of the model, such as ceilings.
  const shown = view?.kind === '3d' ? [...drawn, ...(model()?.categories() ?? [])] : drawn;
  const chosen = new Set(ids);
  const categories = new Set([
    ...shown.flatMap(({ id, category }) => (chosen.has(id) ? (category ?? []) : [])),
    ...ids.flatMap((id) => state.details.get(id)?.record?.category?.name ?? []),
  ]);
  const members = shown.filter(({ category }) => category !== undefined && categories.has(category));
  return union(
    ids,
    members.map(({ id }) => id),
  );
}
