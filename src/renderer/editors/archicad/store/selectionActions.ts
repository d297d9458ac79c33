import { union, without } from '../../kit/ids';
import type { ArchicadEditorActions, ArchicadEditorState } from '../editorTypes';
import type { SetState } from './planActions';

type State = ArchicadEditorState;

const SELECTION_ECHO_MS = 2000;

/** Keeps a picked hole only as long as its element is the only one selected. */
export function holeFor(hole: State['pickedHole'], selected: readonly string[]): State['pickedHole'] {
  return hole && selected.length === 1 && selected[0] === hole.id ? hole : null;
}

type Shown = Pick<State, 'plan' | 'databases' | 'hiddenLayers'>;

/** Returns the elements whose layer is hidden. Doors and windows are hidden together with their wall. */
function hiddenAmong({ plan, databases, hiddenLayers }: Shown, ids: readonly string[]): readonly string[] {
  const layers = new Set(hiddenLayers);
  for (const { hidden, index } of plan?.layers ?? []) if (hidden) layers.add(index);
  if (layers.size === 0 || ids.length === 0) return [];
  const drawings = [plan, ...[...databases.values()].map(({ view }) => view)];
  const elements = drawings.flatMap((drawing) => drawing?.elements ?? []);
  const hidden = new Set(elements.filter(({ layer }) => layers.has(layer)).map(({ guid }) => guid));
  const hung = elements.filter(({ opening }) => hidden.has(opening?.owner ?? ''));
  for (const { guid } of hung) hidden.add(guid);
  return ids.filter((id) => hidden.has(id));
}

/**
 * Deselects the elements that a change has hidden, because no command may change what the user can't see.
 * Archicad deselects them as well. Elements that were hidden before may have been selected in the 3D view,
 * which shows the layers that are hidden in this tab only.
 */
export function withoutHidden(before: Shown, after: Shown & Pick<State, 'selected' | 'pickedHole'>) {
  const { selected, pickedHole } = after;
  const vanished = without(hiddenAmong(after, selected), hiddenAmong(before, selected));
  if (vanished.length === 0) return {};
  const left = without(selected, vanished);
  return { selected: left, selectionSource: 'editor', pickedHole: holeFor(pickedHole, left) } as const;
}

/** Actions for the selection, the clipboard, and the display of the drawing. */
export function selectionActions(set: SetState) {
  const select = (selected: readonly string[]): Partial<State> => ({
    selected,
    selectionSource: 'editor',
    pickedHole: null,
  });
  return {
    pick: (id, additive) =>
      set(({ selected }) => {
        if (id === null) return additive ? {} : select([]);
        if (!additive) return select([id]);
        return select(selected.includes(id) ? without(selected, [id]) : [...selected, id]);
      }),
    pickMany: (ids, additive) => set(({ selected }) => select(additive ? union(selected, ids) : ids)),
    pickHole: (pickedHole) => set(() => ({ pickedHole })),
    hover: (hovered) => set(() => ({ hovered })),
    setSelected: (ids, selectionSource = 'editor') =>
      set((state) => {
        const selected = without(ids, hiddenAmong(state, ids));
        return { selected, selectionSource, pickedHole: holeFor(state.pickedHole, selected) };
      }),
    holdSelectionEcho: (ids) =>
      set(() => ({
        selectionEcho: {
          ids,
          until: ids === null ? Number.POSITIVE_INFINITY : Date.now() + SELECTION_ECHO_MS,
        },
      })),
    setSelectionTool: (tool) => set(() => ({ tool })),
    suspendGroups: (groupsSuspended) => set(() => ({ groupsSuspended })),
    holdQuick: (quickHeld) => set(() => ({ quickHeld })),
    setBoxPending: (boxPending) => set(() => ({ boxPending })),
    setClipboard: (clipboard) => set(() => ({ clipboard })),

    toggleLayer: (index) =>
      set((state) => {
        const hiddenLayers = state.hiddenLayers.includes(index)
          ? state.hiddenLayers.filter((layer) => layer !== index)
          : [...state.hiddenLayers, index];
        return { hiddenLayers, ...withoutHidden(state, { ...state, hiddenLayers }) };
      }),
    showAllLayers: () => set(() => ({ hiddenLayers: [] })),

    addGuide: (story, line) =>
      set(({ guides }) => ({ guides: new Map(guides).set(story, [...(guides.get(story) ?? []), line]) })),
    clearGuides: (story) =>
      set(({ guides }) => ({ guides: story === undefined ? new Map() : new Map(guides).set(story, []) })),
    changeSnaps: (change) => set(({ snapPrefs }) => ({ snapPrefs: { ...snapPrefs, ...change } })),
    setSnapGrid: (snapGrid) => set(() => ({ snapGrid })),
    setSnapGridStep: (snapGridStep) => set(() => ({ snapGridStep })),
    toggleRefLines: () => set(({ showRefLines }) => ({ showRefLines: !showRefLines })),

    setCanvasNotice: (text) => set(() => ({ canvasNotice: text === null ? null : { text, at: Date.now() } })),
  } satisfies Partial<ArchicadEditorActions>;
}
