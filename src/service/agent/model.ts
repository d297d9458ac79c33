import type { AgentMode, ModelCatalog } from '../../shared/protocol/rest';

/** What every run names as its model. */
export const LOCAL_MODEL = 'local-agent';
export const LOOK_ONLY = 'look-only';
/** Without thinking aloud. */
export const LOW_EFFORT = 'low';
export const LOCAL_EFFORT = 'auto';

const reasoning_efforts = [LOCAL_EFFORT, LOW_EFFORT];

const MODES: readonly AgentMode[] = [
  {
    id: 'work',
    label: 'Work',
    description: 'Also writes files and runs commands, once you agree',
    default: true,
    reasoning_efforts,
  },
  {
    id: LOOK_ONLY,
    label: 'Look only',
    description: 'Lists, finds and reads, and changes nothing',
    reasoning_efforts,
  },
];

export const LOCAL_MODELS: ModelCatalog = {
  models: [{ id: LOCAL_MODEL, label: 'Local agent', default: true, reasoning_efforts }],
  modes: MODES,
  default_reasoning_effort: LOCAL_EFFORT,
};
