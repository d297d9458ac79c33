import type { RevitDocState, RevitDocStore, RevitEditsController } from '../editorTypes';
import { activeRevitView, activeViewOverrides, revitElementsById, viewTitle } from '../store/readers';

type Ids = readonly string[];

type Overriding = Pick<
  RevitEditsController,
  | ('hideElements' | 'isolateElements' | 'hideCategory' | 'isolateCategory')
  | ('unhideElements' | 'resetOverrides' | 'toggleReveal' | 'openImageView')
>;

/** Hides and isolates elements in this tab only. Revit's own views stay unchanged. */
export function createViewOverrides(store: RevitDocStore): Overriding {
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
  const members = (ids: Ids) => revitCategoryMembers(state(), ids);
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

/** Returns all elements on the story that share a category with the given ones. */
function revitCategoryMembers(state: RevitDocState, ids: Ids): Ids {
  const story = activeRevitView(state)?.story ?? null;
  const elements = revitElementsById(state.plan, story);
  const categories = new Set(
    ids.flatMap((id) => elements.get(id)?.category ?? state.details.get(id)?.record?.category?.name ?? []),
  );
  if (categories.size === 0) return ids;
  const members = (state.plan?.elements ?? []).filter(
    (element) =>
      (story === null || element.story === story) &&
      element.category !== undefined &&
      categories.has(element.category),
  );
  return [...new Set(members.map(({ guid }) => guid))];
}
