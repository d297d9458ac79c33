import type { RunFrame } from '../../../../shared/protocol/frames';
import type { AgentRun } from '../runTypes';
import { withEndedSteps } from './finishRun';
import { gateEvents } from './gateEvents';
import type { EventHandlers, EventType } from './handlers';
import { runEvents } from './runEvents';
import { isFinishedRunStatus } from './runStatus';
import { subagentEvents } from './subagentEvents';
import { textEvents } from './textEvents';
import { toolEvents } from './toolEvents';

const HANDLERS: EventHandlers<string> = {
  ...runEvents,
  ...textEvents,
  ...toolEvents,
  ...gateEvents,
  ...subagentEvents,
};

/** Events after which the agent no longer controls the desktop. */
const LEAVES_DESKTOP: ReadonlySet<EventType> = new Set<EventType>([
  'reasoning.delta',
  'reasoning.step',
  'message.delta',
  'message.segment',
  'message.completed',
  'user.question',
  'user.answered',
  'approval.request',
  'subagent.started',
  'subagent.progress',
  'subagent.completed',
  'subagent.resumed',
]);

/** Applies an event of the service, and returns the changed run. */
export function applyRunEvent(run: AgentRun, frame: RunFrame): AgentRun {
  const last_seq = Math.max(run.last_seq, frame.seq ?? 0);
  const computer_active = run.computer_active && !LEAVES_DESKTOP.has(frame.type);
  const { machine_id = run.machine_id } = frame;
  const next = { ...run, last_seq, computer_active, ...(machine_id && { machine_id }) };
  // A newer service may send types that this app doesn't know.
  if (!Object.hasOwn(HANDLERS, frame.type)) return next;
  // The table has the matching handler for each type, which the compiler can't infer from a variable.
  const handle = HANDLERS[frame.type] as (run: AgentRun, frame: RunFrame) => AgentRun;
  if (!isFinishedRunStatus(run.status)) return handle(next, frame);
  // Streamed reasoning isn't shown after the end, and each piece would become a step of its own.
  return frame.type === 'reasoning.delta' ? next : stayEnded(handle(next, frame), run);
}

/**
 * Keeps a run ended. Several agents work for a run, and what one of them does just after the end may add steps,
 * but must neither continue the run nor wait for the user.
 */
function stayEnded(run: AgentRun, ended: AgentRun): AgentRun {
  const { paused_ms, paused_since } = ended;
  const status = isFinishedRunStatus(run.status) ? run.status : ended.status;
  return withEndedSteps({ ...run, status, paused_ms, paused_since, computer_active: false });
}
