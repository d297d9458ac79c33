import { union, without } from '../../kit/ids';
import type { ArchicadEditorActions, ArchicadEditorState } from '../editorTypes';
import type { SetState } from './planActions';

type State = ArchicadEditorState;

const SELECTION_ECHO_MS = 2000;

/** Keeps a picked hole only as long as its element is the only one selected. */
export function holeFor(hole: State['pickedHole'], selected: readonly string[]): State['pickedHole'] {
  return hole && selected.length === 1 && selected[0] === hole.id ? hole : null;
}

/**
 * Removes the elements of hidden layers from the selection, because no command may change what the user can't
 * see. Archicad deselects them as well. Doors and windows are hidden together with their wall.
 */
export function withoutHidden(
  { plan, databases, selected, pickedHole }: State,
  layers: readonly number[],
): Partial<State> {
  if (layers.length === 0 || selected.length === 0) return {};
  const drawings = [...databases.values()].map(({ view }) => view);
  const hidden = new Set(
    [plan, ...drawings].flatMap((drawing) =>
      (drawing?.elements ?? []).filter(({ layer }) => layers.includes(layer)).map(({ guid }) => guid),
    ),
  );
  const hung = plan?.elements.filter(({ opening }) => hidden.has(opening?.owner ?? '')) ?? [];
  const left = without(selected, [...hidden, ...hung.map(({ guid }) => guid)]);
  if (left === selected) return {};
  return { selected: left, selectionSource: 'editor', pickedHole: holeFor(pickedHole, left) };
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
    setSelected: (selected, selectionSource = 'editor') =>
      set(({ pickedHole }) => ({ selected, selectionSource, pickedHole: holeFor(pickedHole, selected) })),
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
        const { hiddenLayers } = state;
        return hiddenLayers.includes(index)
          ? { hiddenLayers: hiddenLayers.filter((layer) => layer !== index) }
          : { hiddenLayers: [...hiddenLayers, index], ...withoutHidden(state, [index]) };
      }),
    showAllLayers: () => set(() => ({ hiddenLayers: [] })),
    hide: (ids) =>
      set(({ hiddenIds, selected, pickedHole }) => {
        const left = without(selected, ids);
        return { hiddenIds: union(hiddenIds, ids), selected: left, pickedHole: holeFor(pickedHole, left) };
      }),
    unhide: (ids) => set(({ hiddenIds }) => ({ hiddenIds: without(hiddenIds, ids) })),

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
