import { union, without } from '../../kit/ids';
import type { RevitDocActions, RevitDocState, RevitViewOverrides } from '../editorTypes';
import type { SetState } from './createRevitDocStore';
import { editsMissingIn } from './editActions';
import { isSameRevitView, NO_OVERRIDES, REVIT_3D_VIEW, revitViewControlsDefault } from './readers';
import { NO_TOOL } from './toolActions';

type State = RevitDocState;
type Change = Partial<State>;

/** Actions for open views, hidden elements and the selection. */
export function viewActions(set: SetState) {
  const override = (
    viewId: string,
    change: (overrides: RevitViewOverrides, state: State) => Partial<RevitViewOverrides>,
    more: (state: State) => Change = () => ({}),
  ) =>
    set((state) => {
      const overrides = state.viewOverrides.get(viewId) ?? NO_OVERRIDES;
      const next = { ...overrides, ...change(overrides, state) };
      return { viewOverrides: new Map(state.viewOverrides).set(viewId, next), ...more(state) };
    });
  return {
    openView: (view) =>
      set((state) => {
        const { openViews, activeViewId } = state;
        const at = openViews.findIndex(({ id }) => id === view.id);
        // The same Revit view can be open as a plan or as an image. Only one of them is kept.
        const other = at < 0 && openViews.find((open) => isSameRevitView(state, open, view));
        if (other && view.kind === 'image') return withActiveView(other.id, activeViewId);
        const next = other
          ? openViews.map((open) => (open === other ? view : open))
          : at < 0
            ? [...openViews, view]
            : openViews.with(at, { ...openViews[at], ...view });
        return { openViews: next, ...withActiveView(view.id, activeViewId) };
      }),
    closeView: (id) =>
      set(({ openViews, activeViewId }) => {
        const at = openViews.findIndex((view) => view.id === id);
        if (at < 0 || openViews.length === 1) return {};
        const remaining = openViews.filter((view) => view.id !== id);
        const next = (remaining[at] ?? remaining.at(-1))?.id ?? null;
        return { openViews: remaining, ...(id === activeViewId && withActiveView(next, activeViewId)) };
      }),
    activateView: (id) =>
      set(({ openViews, activeViewId }) =>
        openViews.some((view) => view.id === id) ? withActiveView(id, activeViewId) : {},
      ),
    setViewPlan: (viewId, plan) =>
      set(({ viewPlans, optimistic }) => {
        const read = plan.elements.map(({ guid }) => guid);
        return {
          viewPlans: new Map(viewPlans).set(viewId, plan),
          optimistic: {
            ...optimistic,
            sent: editsMissingIn(optimistic.sent, 'viewIds', read, plan.revision),
          },
        };
      }),

    hideInView: (viewId, ids) =>
      override(
        viewId,
        ({ hidden }) => ({ hidden: union(hidden, ids) }),
        ({ selected }) => ({ selected: without(selected, ids) }),
      ),
    isolateInView: (viewId, ids) =>
      override(viewId, ({ isolated }) => ({
        isolated: isolated ? isolated.filter((id) => ids.includes(id)) : ids,
      })),
    unhideInView: (viewId, ids) =>
      set(({ viewOverrides }) => {
        const overrides = viewOverrides.get(viewId);
        if (!overrides) return {};
        const { hidden, isolated, reveal } = overrides;
        const next = {
          reveal,
          hidden: without(hidden, ids),
          isolated: isolated && union(isolated, ids),
        };
        return { viewOverrides: new Map(viewOverrides).set(viewId, next) };
      }),
    resetOverrides: (viewId) =>
      set(({ viewOverrides }) => ({
        viewOverrides: new Map([...viewOverrides].filter(([id]) => id !== viewId)),
      })),
    setReveal: (viewId, reveal) => override(viewId, () => ({ reveal })),
    setViewControls: (viewId, controls) =>
      set((state) => {
        const known =
          state.viewControls.get(viewId) ??
          revitViewControlsDefault(
            state,
            viewId === REVIT_3D_VIEW.id ? REVIT_3D_VIEW : state.openViews.find(({ id }) => id === viewId),
          );
        return { viewControls: new Map(state.viewControls).set(viewId, { ...known, ...controls }) };
      }),

    hover: (hovered) => set(() => ({ hovered })),
    pick: (id, additive) =>
      set(({ selected }) => {
        if (id === null) return additive ? {} : { selected: [] };
        if (!additive) return { selected: [id] };
        return { selected: selected.includes(id) ? without(selected, [id]) : [...selected, id] };
      }),
    pickMany: (ids, additive) => set(({ selected }) => ({ selected: additive ? union(selected, ids) : ids })),
    setSelected: (selected) => set(() => ({ selected })),
    setAreaSelect: (areaSelect) => set(() => ({ areaSelect, ...(areaSelect && NO_TOOL) })),
  } satisfies Partial<RevitDocActions>;
}

/** Activates a view. This ends the running tool, which belongs to the view where it was started. */
const withActiveView = (id: string | null, before: string | null): Change =>
  id === before ? {} : { activeViewId: id, ...NO_TOOL };
