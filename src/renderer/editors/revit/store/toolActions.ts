import type { RevitDocActions, RevitDocState, RevitPlacementState } from '../editorTypes';
import type { SetState } from './createRevitDocStore';

/** The state of a tab in which no tool runs. */
export const NO_TOOL = { tool: null, toolUi: null, placement: null, sketch: null } as const;

type Change<Value> = Partial<Value> | ((value: Value) => Partial<Value>);

const changed = <Value>(value: Value, change: Change<Value>): Value => ({
  ...value,
  ...(typeof change === 'function' ? change(value) : change),
});

/** The ribbon, and what the running tool has set up. */
export function toolActions(set: SetState) {
  /** It is what the tool begins with next time. */
  const withPlacement = (
    { placementByTool }: Pick<RevitDocState, 'placementByTool'>,
    placement: RevitPlacementState,
  ) => ({ placement, placementByTool: new Map(placementByTool).set(placement.tool, placement) });
  return {
    setRibbonTab: (ribbonTab) =>
      set(() => {
        const isContextual = ribbonTab === 'modify' || ribbonTab === 'place';
        return { ribbonTab, ...(!isContextual && { ribbonTabBeforeModify: ribbonTab }) };
      }),
    setTool: (tool) => set(() => (tool === null ? NO_TOOL : { tool, areaSelect: false })),
    setPlacement: (placement) =>
      set((state) => (placement ? withPlacement(state, placement) : { placement: null })),
    updatePlacement: (change) =>
      set((state) => (state.placement ? withPlacement(state, changed(state.placement, change)) : {})),
    updateSketch: (change) => set(({ sketch }) => (sketch ? { sketch: changed(sketch, change) } : {})),
    updateTextEdit: (change) =>
      set(({ textEdit }) => (textEdit ? { textEdit: changed(textEdit, change) } : {})),
  } satisfies Partial<RevitDocActions>;
}
