import type { RunFrame } from '../../../../shared/protocol/frames';
import { callKey, type ToolExecFrame } from '../ChatSocket';
import { bufferedEvents } from '../history';
import { isFinishedRunStatus } from '../runs';
import type { ChatClient } from './ChatClient';

/**
 * The oldest request for this machine that the service still waits on and that this page has not taken up, as
 * after a reload. The service has to send it again; the core knows what came of it.
 */
export function missedRequest(client: ChatClient, runId: string): RunFrame | undefined {
  const events = bufferedEvents(runId);
  const results = resultsIn(events);
  return events.find(
    (event) =>
      event.type === 'tool.exec_request' &&
      !client.takenCalls.has(callKey(event)) &&
      (!event.machine_id || event.machine_id === client.machineId) &&
      !isAnswered(event, results),
  );
}

/** Whether anybody still waits for the call: what the service repeats may be long past. */
export function isWanted(client: ChatClient, chatId: string, request: ToolExecFrame): boolean {
  const run = client.latest(chatId)?.runs[request.run_id];
  if (run && isFinishedRunStatus(run.status)) return false;
  return !isAnswered(request, resultsIn(bufferedEvents(request.run_id)));
}

function resultsIn(events: readonly RunFrame[]): ReadonlySet<string> {
  return new Set(events.flatMap((event) => (event.type === 'tool.result' ? event.call_id : [])));
}

/** All actions of one computer call may have their result together, under the call's own id. */
function isAnswered({ call_id }: { readonly call_id: string }, results: ReadonlySet<string>): boolean {
  return results.has(call_id) || results.has(call_id.replace(/\/[^/]*$/, ''));
}
