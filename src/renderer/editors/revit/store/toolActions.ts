import type { RevitDocActions, RevitDocState, RevitPlacementState } from '../editorTypes';
import type { SetState } from './createRevitDocStore';

/** State of a tab in which no tool is running. */
export const NO_TOOL = { tool: null, toolUi: null, placement: null, sketch: null } as const;

type Change<Value> = Partial<Value> | ((value: Value) => Partial<Value>);

const changed = <Value>(value: Value, change: Change<Value>): Value => ({
  ...value,
  ...(typeof change === 'function' ? change(value) : change),
});

/**
 * Returns the key in `placementByTool` for the last placement of a tool with these categories. Tools for several
 * kinds of components share their settings, but not their type.
 */
export const placementKey = ({
  tool,
  categories,
}: Pick<RevitPlacementState, 'tool' | 'categories'>): string => [tool, ...categories].join(' ');

/** Actions for the ribbon, the running tool and its settings, and dialogs. */
export function toolActions(set: SetState) {
  /** Also stores the settings for the next start of the tool. */
  const withPlacement = (
    { placementByTool }: Pick<RevitDocState, 'placementByTool'>,
    placement: RevitPlacementState,
  ) => ({
    placement,
    placementByTool: new Map(placementByTool)
      .set(placement.tool, placement)
      .set(placementKey(placement), placement),
  });
  return {
    setRibbonTab: (ribbonTab) => set(() => ({ ribbonTab })),
    setTool: (tool) => set(() => (tool === null ? NO_TOOL : { tool, areaSelect: false })),
    setToolUi: (toolUi) => set(() => ({ toolUi })),
    setLastPlaced: (lastPlaced) => set(() => ({ lastPlaced })),
    setPlacement: (placement) =>
      set((state) => (placement ? withPlacement(state, placement) : { placement: null })),
    updatePlacement: (change) =>
      set((state) => (state.placement ? withPlacement(state, changed(state.placement, change)) : {})),
    setSketch: (sketch) => set(() => ({ sketch })),
    updateSketch: (change) => set(({ sketch }) => (sketch ? { sketch: changed(sketch, change) } : {})),
    setTextEdit: (textEdit) => set(() => ({ textEdit })),
    updateTextEdit: (change) =>
      set(({ textEdit }) => (textEdit ? { textEdit: changed(textEdit, change) } : {})),

    openDialog: (dialog) => set(({ dialogs }) => ({ dialogs: [...dialogs, dialog] })),
    closeDialog: (dialog) => set(({ dialogs }) => ({ dialogs: dialogs.filter((each) => each !== dialog) })),
  } satisfies Partial<RevitDocActions>;
}
