import type { RunFrame } from '../../../../../shared/protocol/frames';
import { callKey, type ToolExecFrame } from '../../ChatSocket';
import { bufferedEvents } from '../../runs/history';
import { isFinishedRunStatus } from '../../runs/runStatus';
import type { ChatClient } from '../ChatClient';

/**
 * Returns the oldest request for this computer that has no result and that this page has not taken over, as
 * after a reload. The service must send it again, and the core may already have its result.
 */
export function missedRequest(client: ChatClient, runId: string): RunFrame | undefined {
  const events = bufferedEvents(runId);
  return events.find(
    (event) =>
      event.type === 'tool.exec_request' &&
      !client.takenCalls.has(callKey(event)) &&
      (!event.machine_id || event.machine_id === client.machineId) &&
      !isAnswered(event, events),
  );
}

/**
 * Whether a call may run on this computer, because it belongs to a run of the signed-in user, and whether its
 * result is still needed. Requests that the service repeats may be obsolete.
 */
export function isWanted(client: ChatClient, chatId: string, request: ToolExecFrame): boolean {
  const run = client.latest(chatId)?.runs[request.run_id];
  if (run && isFinishedRunStatus(run.status)) return false;
  if (!client.isOwnRun(chatId, request.run_id)) return false;
  return !isAnswered(request, bufferedEvents(request.run_id));
}

/**
 * Whether a call has a result. All actions of a computer call may share a single result, which has the id of
 * that call. A result before the request belongs to an earlier call with the same id.
 */
function isAnswered({ call_id, seq = 0 }: ToolExecFrame, events: readonly RunFrame[]): boolean {
  const ids = [call_id, call_id.replace(/\/[^/]*$/, '')];
  return events.some(
    (event) => event.type === 'tool.result' && ids.includes(event.call_id) && (event.seq ?? 0) > seq,
  );
}
