import type { RunFrame, ServiceFrame } from '../../../../shared/protocol/frames';
import type { AgentRun } from '../runTypes';

type GateType = 'approval.request' | 'computer.safety_check' | 'user.question';

/** Whether a frame asks the user for something. */
export function isGate(frame: ServiceFrame): frame is Extract<ServiceFrame, { readonly type: GateType }> {
  switch (frame.type) {
    case 'approval.request':
    case 'computer.safety_check':
    case 'user.question':
      return true;
    default:
      return false;
  }
}

/** Whether a frame asks the user of another computer, who answers there. */
export function isForeignGate(frame: ServiceFrame, machineId: string): boolean {
  return isGate(frame) && Boolean(frame.machine_id && machineId && frame.machine_id !== machineId);
}

/** Returns the run of another user or another computer, whose agent can't be controlling this desktop. */
export function withoutDesktop(run: AgentRun): AgentRun {
  return run.computer_active ? { ...run, computer_active: false } : run;
}

/** Leaves out the requests of another user's run, which only that user can answer. */
export function answerableEvents(
  events: readonly RunFrame[],
  isOwnRun: boolean | undefined,
): readonly RunFrame[] {
  return isOwnRun === false ? events.filter((event) => !isGate(event)) : events;
}
