import type { SubagentStep } from '../runTypes';
import { eventTime } from './eventTime';
import type { EventHandlers } from './handlers';
import { finishReasoning } from './reasoning';
import { appendStep, moveStepToEnd, putStep, updateStep } from './stepList';

/** Number of lines of progress that are kept for each agent. */
export const MAX_PROGRESS_LINES = 50;

export const subagentEvents = {
  'subagent.started': (run, frame) => {
    const next = finishReasoning(run, '');
    const step: SubagentStep = {
      type: 'subagent',
      id: frame.subagent_id,
      seq: frame.seq,
      title: frame.title,
      status: 'running',
      progress: [],
      folder: absoluteFolder(frame.folder),
      ...(frame.from_run_id && { from_run_id: frame.from_run_id }),
      started_at: eventTime(frame),
    };
    return { ...next, steps: putStep(next.steps, step) };
  },

  'subagent.progress': (run, frame) => ({
    ...run,
    steps: updateStep(run.steps, 'subagent', frame.subagent_id, (step) => ({
      ...step,
      progress: withLine(step.progress, frame.text),
    })),
  }),

  'subagent.completed': (run, frame) => ({
    ...run,
    steps: updateStep(run.steps, 'subagent', frame.subagent_id, (step) => ({
      ...step,
      status: frame.status,
      summary: frame.summary,
      finished_at: eventTime(frame),
    })),
  }),

  'subagent.resumed': (run, frame) => ({
    ...run,
    steps: moveStepToEnd(
      run.steps,
      'subagent',
      frame.subagent_id,
      ({ summary: _summary, finished_at: _finished, ...step }) => ({
        ...step,
        status: 'running',
        folder: absoluteFolder(frame.folder) ?? step.folder,
        progress: frame.message ? withLine(step.progress, frame.message) : step.progress,
      }),
    ),
  }),

  'subagent.message': (run, frame) => {
    const text = frame.text.trim();
    if (!frame.subagent_id || !text) return run;
    const next = finishReasoning(run, frame.subagent_id);
    const title = frame.from_title?.trim();
    const id =
      frame.seq === undefined ? `pm-live-${frame.subagent_id}-${next.steps.length}` : `pm-${frame.seq}`;
    const steps = appendStep(next.steps, {
      type: 'peer_message',
      id,
      seq: frame.seq,
      subagent_id: frame.subagent_id,
      ...(frame.from_subagent_id && { from_subagent_id: frame.from_subagent_id }),
      ...(title && { from_title: title }),
      text: frame.text,
      delivered: frame.delivered !== false,
    });
    return { ...next, steps };
  },
} satisfies EventHandlers<'subagent'>;

function withLine(progress: readonly string[], line: string): readonly string[] {
  return [...progress, line].slice(-MAX_PROGRESS_LINES);
}

/** Returns a folder only if its path is absolute. Other names mean nothing outside the service. */
function absoluteFolder(folder: string | undefined): string | undefined {
  return folder && /^(\/|[a-z]:[\\/])/i.test(folder) ? folder : undefined;
}
