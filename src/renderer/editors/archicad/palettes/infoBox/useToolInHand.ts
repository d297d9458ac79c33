import { useArchicadSelector } from '../../editorContext';
import type { ArchicadToolSpec } from '../../editorTypes';
import { activePlan } from '../../store/readers';
import { useDrawSettings } from '../../tools/settings/useDrawSettings';
import { shownStory } from '../../tools/toolSession';
import type { ToolInHand } from './toolSubject';

/** Returns a tool with everything that its settings depend on, or null until the plan has been read. */
export function useToolInHand(tool: ArchicadToolSpec): ToolInHand | null {
  const plan = useArchicadSelector(activePlan);
  const story = useArchicadSelector((state) => shownStory(state)?.index ?? null);
  const defaults = useArchicadSelector(({ toolDefaults }) => toolDefaults[tool.tool] ?? null);
  const addonVersion = useArchicadSelector(({ live }) => live?.addon?.version);
  const used = useDrawSettings(tool);
  return plan && { tool, plan, story, defaults, addonVersion, ...used };
}
