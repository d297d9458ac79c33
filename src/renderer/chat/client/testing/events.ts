import type { RunEnvelope, RunEvent, RunFrame } from '../../../../shared/protocol/frames';
import type { RunRecord, RunStatus } from '../../../../shared/protocol/rest';

/** Numbers the events of a run as the service does. */
export function eventsOf(
  run_id: string,
  ...events: readonly (RunEvent & Partial<RunEnvelope>)[]
): RunFrame[] {
  return events.map((event, at) => ({ run_id, seq: at + 1, ...event }));
}

/** Returns the start of a run. Without a user id, it belongs to the user of `scriptedChats`. */
export function runStarted(
  client_run_id: string,
  user_message_id = 'm1',
  user_id = 'me',
): Extract<RunEvent, { readonly type: 'run.started' }> {
  return {
    type: 'run.started',
    client_run_id,
    user_message_id,
    model: 'm',
    reasoning_effort: 'high',
    started_at: '2026-03-01T10:00:00.000Z',
    message: {
      id: user_message_id,
      chat_id: 'c',
      user_id,
      role: 'user',
      content: '',
      attachments: [],
      run_id: null,
      created_at: '2026-03-01T10:00:00.000Z',
    },
  };
}

export function runRecord(id: string, status: RunStatus): RunRecord {
  return {
    id,
    chat_id: 'c',
    status,
    model: 'm',
    reasoning_effort: 'high',
    started_at: '2026-03-01T10:00:00.000Z',
    finished_at: null,
    duration_ms: null,
    input_tokens: 0,
    output_tokens: 0,
    reasoning_tokens: 0,
    cached_tokens: 0,
    cost_usd: null,
    langfuse_trace_id: null,
    error: null,
  };
}
