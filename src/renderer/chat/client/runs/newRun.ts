import { compareText } from '../../../../shared/compareText';
import type { RunRecord } from '../../../../shared/protocol/rest';
import type { AgentRun } from '../runTypes';
import { serviceNow } from '../serviceClock';

export function newAgentRun(fields: Pick<AgentRun, 'id' | 'chat_id'> & Partial<AgentRun>): AgentRun {
  return {
    status: 'running',
    model: '',
    reasoning_effort: 'high',
    started_at: new Date(serviceNow()).toISOString(),
    finished_at: null,
    duration_ms: null,
    steps: [],
    reasoning_draft: '',
    message_draft: '',
    usage: null,
    cost_usd: null,
    langfuse_trace_id: null,
    error: null,
    last_seq: 0,
    computer_active: false,
    ...fields,
  };
}

export function runFromRecord(record: RunRecord): AgentRun {
  return newAgentRun({
    id: record.id,
    chat_id: record.chat_id,
    status: record.status,
    model: record.model,
    reasoning_effort: record.reasoning_effort,
    started_at: record.started_at,
    finished_at: record.finished_at,
    duration_ms: record.duration_ms,
    cost_usd: record.cost_usd,
    langfuse_trace_id: record.langfuse_trace_id,
    error: record.error,
    usage: usageOf(record),
  });
}

/** Returns null if no tokens were counted. */
export function usageOf(record: RunRecord): AgentRun['usage'] {
  const { input_tokens, output_tokens, reasoning_tokens, cached_tokens } = record;
  if (!(input_tokens || output_tokens || reasoning_tokens || cached_tokens)) return null;
  return { input_tokens, output_tokens, reasoning_tokens, cached_tokens };
}

/** Returns the run ids ordered by their start, earliest first. */
export function runOrderOf(runs: Readonly<Record<string, AgentRun>>): readonly string[] {
  return Object.values(runs)
    .sort((a, b) => compareText(a.started_at, b.started_at))
    .map((run) => run.id);
}
