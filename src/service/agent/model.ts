import { LOCAL_MODEL } from '../../shared/plainRequests';
import type { AgentMode, ModelCatalog } from '../../shared/protocol/rest';

export const LOOK_ONLY = 'look-only';
export const LOCAL_EFFORT = 'auto';

/** Returns the cost of a run in dollars, or null for a language model, whose price is unknown here. */
export function costOf(model: string): number | null {
  return model === LOCAL_MODEL ? 0 : null;
}

/**
 * Returns the modes and efforts that pages offer for a message. The user chooses a mode instead of a model.
 */
export function modelCatalog(languageModel: string | null): ModelCatalog {
  const reasoning_efforts = [LOCAL_EFFORT, ...(languageModel === null ? [] : ['low', 'medium', 'high'])];
  const by = languageModel === null ? '' : ` · ${languageModel}`;
  const modes: readonly AgentMode[] = [
    {
      id: 'work',
      label: 'Work',
      description: `Also writes files and runs commands, if you agree${by}`,
      default: true,
      reasoning_efforts,
    },
    {
      id: LOOK_ONLY,
      label: 'Look only',
      description: `Lists, searches and reads, but changes nothing${by}`,
      reasoning_efforts,
    },
  ];
  const id = languageModel ?? LOCAL_MODEL;
  return {
    models: [{ id, label: languageModel ?? 'Local agent', default: true, reasoning_efforts }],
    modes,
    default_reasoning_effort: LOCAL_EFFORT,
    subagents: false,
  };
}
