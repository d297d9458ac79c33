import type { RunError } from '../../../../shared/protocol/rest';
import { UNKNOWN_FAILURE } from '../../../app/backend/userErrorMessage';
import { finishRun } from './finishRun';
import type { EventHandlers } from './handlers';

function withMessage({ code, message }: RunError): RunError {
  return { code, message: message || (code ? '' : UNKNOWN_FAILURE) };
}

/** Handlers for the events that concern a run as a whole. */
export const runEvents = {
  'run.started': (run, frame) => ({
    ...run,
    status: run.status === 'queued' ? 'running' : run.status,
    client_run_id: frame.client_run_id,
    model: frame.model,
    reasoning_effort: frame.reasoning_effort,
    started_at: frame.started_at || run.started_at,
  }),

  'run.response': (run, frame) => ({ ...run, openai_response_id: frame.response_id, resume_error: null }),

  'run.resume_failed': (run, frame) => ({
    ...run,
    resume_error: frame.error?.message || 'This response could not be resumed.',
  }),

  'run.metrics': (run, frame) => ({
    ...run,
    usage: frame.usage ?? run.usage,
    cost_usd: frame.cost_usd ?? run.cost_usd,
    cost_lines: frame.lines?.length ? frame.lines : run.cost_lines,
  }),

  'run.completed': (run, frame) =>
    finishRun(
      {
        ...run,
        duration_ms: frame.duration_ms ?? run.duration_ms,
        usage: frame.usage ?? run.usage,
        cost_usd: frame.cost_usd ?? run.cost_usd,
        langfuse_trace_id: frame.langfuse_trace_id ?? run.langfuse_trace_id,
        ...(frame.understood === false && { understood: false }),
      },
      'completed',
    ),

  'run.failed': (run, frame) =>
    finishRun(
      { ...run, error: withMessage(frame.error), duration_ms: frame.duration_ms ?? run.duration_ms },
      'failed',
    ),

  'run.cancelled': (run, { stopped_by }) =>
    finishRun(stopped_by === undefined ? run : { ...run, stopped_by }, 'cancelled'),
} satisfies EventHandlers<'run'>;
