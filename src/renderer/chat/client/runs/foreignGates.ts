import type { ServiceFrame } from '../../../../shared/protocol/frames';

/** Whether a frame asks the user of another machine, who answers there. */
export function isForeignGate(frame: ServiceFrame, machineId: string): boolean {
  switch (frame.type) {
    case 'approval.request':
    case 'computer.safety_check':
    case 'user.question':
      return Boolean(frame.machine_id && machineId && frame.machine_id !== machineId);
    default:
      return false;
  }
}
