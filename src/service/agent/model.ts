import { LOCAL_MODEL } from '../../shared/plainRequests';
import type { AgentMode, ModelCatalog } from '../../shared/protocol/rest';

export const LOOK_ONLY = 'look-only';
/** Without thinking aloud. */
export const LOW_EFFORT = 'low';
export const LOCAL_EFFORT = 'auto';
const THINKING_EFFORTS = [LOCAL_EFFORT, LOW_EFFORT, 'medium', 'high'];

/** What a run has cost in dollars; what a language model costs is between the user and whoever runs it. */
export function costOf(model: string): number | null {
  return model === LOCAL_MODEL ? 0 : null;
}

/** What the pages offer for a message. With modes, the model itself is no choice. */
export function modelCatalog(languageModel: string | null): ModelCatalog {
  const reasoning_efforts = languageModel === null ? [LOCAL_EFFORT, LOW_EFFORT] : THINKING_EFFORTS;
  const by = languageModel === null ? '' : ` · ${languageModel}`;
  const modes: readonly AgentMode[] = [
    {
      id: 'work',
      label: 'Work',
      description: `Also writes files and runs commands, once you agree${by}`,
      default: true,
      reasoning_efforts,
    },
    {
      id: LOOK_ONLY,
      label: 'Look only',
      description: `Lists, finds and reads, and changes nothing${by}`,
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
