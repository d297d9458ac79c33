import { Strip } from '../../kit/Strip';
import { runningRevitTool } from '../commands/table';
import { useRevit, useRevitEditor } from '../editorContext';
import type { RevitDocState } from '../editorTypes';
import { activeRevitView, revitViewInfo, storyOf } from '../store/readers';
import { OptionField } from './fields';
import type { OptionContext } from './toolOption';
import { useOptionLists } from './useOptionLists';

/** Minimum difference in metres for a level to count as above another. */
const ABOVE = 0.000_001;

/** Settings of the running tool. The bar is also visible without a tool, so that the plan doesn't move. */
export function RevitOptionsBar() {
  const { store, tools } = useRevitEditor();
  const toolUi = useRevit((state) => state.toolUi);
  const placement = useRevit((state) => state.placement);
  const sketch = useRevit((state) => state.sketch);
  const levels = useRevit((state) => state.levels);
  const tool = useRevit(runningRevitTool);
  const lists = useOptionLists(tool);
  const state = store.getState();
  const context: OptionContext = {
    placement,
    sketch,
    lists,
    ...levelsOf({ ...state, levels }),
    view: revitViewInfo(state, activeRevitView(state)),
    set: (key, value) =>
      store.getState().updatePlacement(({ values }) => ({ values: { ...values, [key]: value } })),
    setSlope: (lineId, angle) =>
      store.getState().updateSketch(({ segments }) => ({
        segments: segments.map((line) => (line.id === lineId ? { ...line, angle } : line)),
      })),
    command: (id) => tools.command(id),
  };
  const options = tool?.settings?.options?.(context) ?? [];
  return (
    <div className="flex h-7 shrink-0 border-line border-b bg-surface text-ink-2 text-xs">
      <Strip key={toolUi?.id} role="toolbar" aria-label="Options" className="gap-3 px-2.5">
        {toolUi && <span className="shrink-0 whitespace-nowrap font-medium text-ink">{title(state)}</span>}
        {options.map((option, at) => (
          // biome-ignore lint/suspicious/noArrayIndexKey: options keep their order and may have no name
          <OptionField key={`${toolUi?.id} ${at} ${option.kind}`} option={option} />
        ))}
      </Strip>
    </div>
  );
}

function title({ toolUi, sketch }: Pick<RevitDocState, 'toolUi' | 'sketch'>): string {
  if (toolUi?.id === 'move') return 'Move';
  if (sketch) return `Modify | Create ${sketch.label}`;
  return toolUi?.id === 'stair' ? 'Modify | Create Stair' : `Modify | Place ${toolUi?.label}`;
}

function levelsOf(state: RevitDocState): Pick<OptionContext, 'levels' | 'levelsAbove' | 'story'> {
  const story = storyOf(state.plan, activeRevitView(state)?.story);
  const levelId = story?.revitId ?? null;
  const base = state.levels.find(({ id }) => id === levelId)?.elevation_m ?? story?.level ?? 0;
  const levels = state.levels.toSorted((a, b) => a.elevation_m - b.elevation_m);
  return {
    levels,
    levelsAbove: levels.filter(({ elevation_m }) => elevation_m > base + ABOVE),
    story: { name: story?.name ?? '', levelId },
  };
}
