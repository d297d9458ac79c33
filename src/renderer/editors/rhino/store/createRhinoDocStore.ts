import { createStore } from 'zustand/vanilla';
import { patchedRevision } from '../../../../shared/cad/revision';
import type { RhinoDocActions, RhinoDocState, RhinoDocStore, RhinoRunnerState } from '../editorTypes';
import { defaultDisplaySettings } from './displaySettings';
import { isRhinoLayerOff, isSelectableInRhino } from './visibility';

const HISTORY_LINES = 200;

export const idleRunner: RhinoRunnerState = {
  name: null,
  prompt: '',
  base: null,
  preview: null,
  snap: null,
  start: null,
  axis: null,
};

const EMPTY: Omit<RhinoDocState, 'src'> = {
  tier: 'loading',
  error: null,
  revision: null,
  catalog: null,
  objects: new Map(),
  localHiddenLayers: new Map(),
  selected: new Set(),
  hovered: null,
  optimisticHidden: new Set(),
  live: null,
  command: null,
  pending: [],
  runner: idleRunner,
  history: [],
  pointer: null,
  activeView: 'Perspective',
  modes: { Top: 'wireframe', Perspective: 'shaded', Front: 'wireframe', Right: 'wireframe' },
  grid: true,
  gumball: true,
  osnaps: new Set(['end', 'mid', 'center', 'near', 'point']),
  display: {
    Top: defaultDisplaySettings('Top'),
    Perspective: defaultDisplaySettings('Perspective'),
    Front: defaultDisplaySettings('Front'),
    Right: defaultDisplaySettings('Right'),
  },
  placing: null,
  safeFrame: null,
  focusPoint: null,
};

/**
 * Creates the store of a document tab. Collections are replaced and never modified, so that subscribers can
 * compare them by reference.
 */
export function createRhinoDocStore(src: string): RhinoDocStore {
  return createStore<RhinoDocState & RhinoDocActions>()((set, get) => ({
    ...EMPTY,
    src,

    // The document may have been opened or closed in Rhino while it was being read.
    setPackage: ({ revision, catalog, ...document }) =>
      set((state) => {
        const tier = state.live ? tierOf(state.live) : document.tier;
        const objects = new Map(document.objects.map((object) => [object.id, object]));
        const selected = selectedExcept((id) => !objects.has(id), { ...state, tier, objects, catalog });
        return { tier, revision, catalog, objects, selected, error: null, optimisticHidden: new Set() };
      }),

    applyPatch(patch) {
      const state = get();
      const objects = new Map(state.objects);
      const optimisticHidden = new Set(state.optimisticHidden);
      for (const object of patch.objects) {
        objects.set(object.id, object);
        optimisticHidden.delete(object.id);
      }
      const removed = new Set(patch.removed);
      for (const id of removed) {
        objects.delete(id);
        optimisticHidden.delete(id);
      }
      // Patches don't contain the list of Rhino's commands.
      const { commands } = state.catalog ?? {};
      const catalog = patch.catalog ? { ...(commands && { commands }), ...patch.catalog } : state.catalog;
      set({
        revision: patchedRevision(state.revision, patch.reach),
        objects,
        optimisticHidden,
        // Objects that the tab doesn't know yet stay selected: Rhino may report its selection first.
        selected: selectedExcept((id) => removed.has(id), { ...state, objects, catalog }),
        catalog,
      });
    },

    // Until Rhino has carried out a deletion, it reports the deleted objects as selected.
    setSelected: (ids) =>
      set(({ optimisticHidden }) => ({ selected: without(new Set(ids), optimisticHidden) })),
    setHovered: (hovered) => get().hovered !== hovered && set({ hovered }),
    // While the document is loading, its source is unknown until the data has been read.
    setLive: (live) =>
      set(({ tier }) => ({ live, command: live.command, tier: tier === 'loading' ? tier : tierOf(live) })),
    setCommand: (command) => set({ command }),
    setRunner: (runner) =>
      // When a command starts, clicks belong to it and no longer to a panel.
      set((state) => (runner.name === state.runner.name ? { runner } : { runner, placing: null })),
    log: (text, kind = 'output') =>
      set(({ history }) => ({ history: [...history, { text, kind }].slice(-HISTORY_LINES) })),
    setPointer: (pointer) => set({ pointer }),
    setActiveView: (activeView) => get().activeView !== activeView && set({ activeView }),
    setMode: (view, mode) => set(({ modes }) => ({ modes: { ...modes, [view]: mode } })),
    setDisplay: (view, changes) =>
      set(({ display }) => ({ display: { ...display, [view]: { ...display[view], ...changes } } })),
    toggleOsnap: (kind) => set(({ osnaps }) => ({ osnaps: toggled(osnaps, kind) })),
    toggleGrid: () => set(({ grid }) => ({ grid: !grid })),
    toggleGumball: () => set(({ gumball }) => ({ gumball: !gumball })),
    toggleLocalLayer: (id) =>
      set((state) => ({
        localHiddenLayers: new Map([...state.localHiddenLayers, [id, !isRhinoLayerOff(state, id)]]),
      })),
    hideOptimistically: (ids) =>
      set(({ optimisticHidden, selected }) => ({
        optimisticHidden: new Set([...optimisticHidden, ...ids]),
        selected: without(selected, ids),
      })),
    clearOptimistic: (ids) =>
      set(({ optimisticHidden }) => ({ optimisticHidden: without(optimisticHidden, ids) })),
    setPending: (pending) => set({ pending }),
    setError: (error) => set({ error }),
    setPlacing: (placing) => set({ placing }),
    setSafeFrame: (safeFrame) => set({ safeFrame }),
    setFocusPoint: (focusPoint) => set({ focusPoint }),
  }));
}

/** Returns whether a loaded document is shown from Rhino or from its file. */
const tierOf = ({ state }: NonNullable<RhinoDocState['live']>) => (state === 'live' ? 'live' : 'file');

/**
 * Returns the selected objects without deleted, hidden and locked ones. As in Rhino, these can't stay selected.
 * Otherwise the next edit would change them.
 */
function selectedExcept(isDeleted: (id: string) => boolean, state: RhinoDocState): RhinoDocState['selected'] {
  const isSelectable = isSelectableInRhino(state);
  const selected = [...state.selected].filter((id) => isSelectable(id) && !isDeleted(id));
  return selected.length === state.selected.size ? state.selected : new Set(selected);
}

function without<Value>(values: ReadonlySet<Value>, removed: Iterable<Value>): ReadonlySet<Value> {
  const rest = new Set(values);
  for (const value of removed) rest.delete(value);
  return rest;
}

const toggled = <Value>(values: ReadonlySet<Value>, value: Value): ReadonlySet<Value> =>
  values.has(value) ? without(values, [value]) : new Set([...values, value]);
