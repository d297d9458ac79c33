import type {
  GateStep,
  NarrationStep,
  PeerMessageStep,
  RunStep,
  SubagentStep,
  ToolStep,
} from '../../client/runTypes';

/** A row in the steps of a run. */
export type StepItem =
  | { readonly kind: 'call'; readonly key: string; readonly step: ToolStep }
  | { readonly kind: 'group'; readonly key: string; readonly steps: readonly ToolStep[] }
  | { readonly kind: 'subagent'; readonly key: string; readonly step: SubagentStep }
  | { readonly kind: 'narration'; readonly key: string; readonly step: NarrationStep }
  | { readonly kind: 'peer_message'; readonly key: string; readonly step: PeerMessageStep }
  | { readonly kind: 'gate'; readonly key: string; readonly step: GateStep };

/**
 * Kinds of calls that are shown in another form: as agent cards, as the question, or as the line "Waiting for
 * agent".
 */
const KINDS_WITHOUT_ROW: ReadonlySet<string> = new Set(['spawn_subagents', 'ask_user', 'wait_subagents']);
const SINGLE_KINDS: ReadonlySet<string> = new Set(['message_peer', 'wait_for_peer']);

function sameSteps(a: readonly RunStep[], b: readonly RunStep[]): boolean {
  return a.length === b.length && a.every((step, index) => step === b[index]);
}

/**
 * Returns the rows for a list of steps. Consecutive tool calls form a group. Groups in `previous` whose steps
 * have not changed are reused, so that their rows need not be rendered again.
 */
export function groupTranscriptItems(
  steps: readonly RunStep[],
  previous: readonly StepItem[] = [],
): readonly StepItem[] {
  const items: StepItem[] = [];
  let calls: ToolStep[] = [];

  const closeGroup = () => {
    const [first] = calls;
    if (!first) return;
    items.push(calls.length === 1 ? callItem(first) : groupItem(first, calls, previous));
    calls = [];
  };

  for (const step of steps) {
    if (step.type === 'reasoning') continue;
    if (step.type === 'tool') {
      if (KINDS_WITHOUT_ROW.has(step.kind)) continue;
      if (!SINGLE_KINDS.has(step.kind)) {
        calls.push(step);
        continue;
      }
    }
    closeGroup();
    const item = singleItem(step);
    if (item) items.push(item);
  }
  closeGroup();
  return items;
}

function callItem(step: ToolStep): StepItem {
  return { kind: 'call', key: `${step.type}-${step.id}`, step };
}

function groupItem(first: ToolStep, steps: readonly ToolStep[], previous: readonly StepItem[]): StepItem {
  const key = `group-${first.type}-${first.id}`;
  const before = previous.find((item) => item.key === key);
  return before?.kind === 'group' && sameSteps(before.steps, steps) ? before : { kind: 'group', key, steps };
}

function singleItem(step: Exclude<RunStep, { type: 'reasoning' }>): StepItem | null {
  switch (step.type) {
    case 'tool':
      return callItem(step);
    case 'subagent':
      return { kind: 'subagent', key: `subagent-${step.id}`, step };
    case 'narration':
      return step.text.trim() ? { kind: 'narration', key: `narration-${step.id}`, step } : null;
    case 'peer_message':
      return { kind: 'peer_message', key: `peer-${step.id}`, step };
    case 'approval':
    case 'safety_check':
    case 'question':
      return { kind: 'gate', key: `${step.type}-${step.id}`, step };
  }
}
