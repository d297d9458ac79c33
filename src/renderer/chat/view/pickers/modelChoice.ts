import type { AgentMode, AgentModel, ModelCatalog } from '../../../../shared/protocol/rest';

const EFFORT_LABELS: ReadonlyMap<string, string> = new Map([
  ['auto', 'Auto'],
  ['low', 'Low'],
  ['medium', 'Medium'],
  ['high', 'High'],
  ['xhigh', 'Extra high'],
  ['max', 'Max'],
  ['ultra', 'Ultra'],
]);

const MODE_EFFORTS = [...EFFORT_LABELS.keys()];
const MODEL_EFFORTS = MODE_EFFORTS.filter((effort) => effort !== 'auto');

export function effortLabel(effort: string): string {
  return EFFORT_LABELS.get(effort) ?? effort;
}

export interface ModelChoice {
  /** Services that offer modes choose the model themselves. */
  readonly offers: 'modes' | 'models';
  readonly options: readonly (AgentModel | AgentMode)[];
  readonly current: AgentModel | AgentMode | undefined;
  readonly efforts: readonly string[];
  readonly effort: string;
  /** Returns the effort for another option: the current one if it is available, otherwise the default. */
  effortFor(option: AgentModel | AgentMode): string;
}

/** Returns the available options, and those that apply to a chat with the given stored values. */
export function modelChoice(
  catalog: ModelCatalog | null,
  storedId: string | null,
  storedEffort: string | null,
): ModelChoice {
  const { models = [], modes = [], default_reasoning_effort } = catalog ?? {};
  const offers = modes.length > 0 ? 'modes' : 'models';
  const options = offers === 'modes' ? modes : models;
  const current =
    options.find(({ id }) => id === storedId) ?? options.find((option) => option.default) ?? options[0];
  const fallback = offers === 'modes' ? 'auto' : default_reasoning_effort || 'high';

  const effortsOf = (option?: AgentModel) =>
    option?.reasoning_efforts.length
      ? option.reasoning_efforts
      : offers === 'modes'
        ? MODE_EFFORTS
        : MODEL_EFFORTS;
  const pickEffort = (efforts: readonly string[], wanted: string | null) =>
    [wanted, fallback].find((effort) => effort !== null && efforts.includes(effort)) ??
    efforts[0] ??
    fallback;

  const efforts = effortsOf(current);
  const effort = pickEffort(efforts, storedEffort);
  return {
    offers,
    options,
    current,
    efforts,
    effort,
    effortFor: (option) => pickEffort(effortsOf(option), effort),
  };
}
