import type { RunFrame } from '../../../../shared/protocol/frames';
import type { AgentRun } from '../runTypes';
import { gateEvents } from './gateEvents';
import type { EventHandlers, EventType } from './handlers';
import { runEvents } from './runEvents';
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
  return handle(next, frame);
}
