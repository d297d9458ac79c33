import { type ChatSocket, callKey } from '../../ChatSocket';
import { bufferedEvents } from '../../runs/history';
import { isActiveRunStatus } from '../../runs/runStatus';
import type { AgentRun, GateStep, RunStep } from '../../runTypes';
import type { ChatClient } from '../ChatClient';
import { answerFrame } from './GivenAnswers';

export function sendAnswer(client: ChatClient, socket: ChatSocket, runId: string, step: GateStep): void {
  const frame = answerFrame(step);
  if (!frame) return;
  client.answeredCalls.add(callKey({ run_id: runId, call_id: step.id }));
  socket.send(frame);
}

/**
 * Sends an answer again when the service repeats its request, because the first answer may have been lost.
 */
export function repeatAnswer(client: ChatClient, chatId: string, run: AgentRun, callId: string): void {
  const step = run.steps.filter(isGateStep).find(({ id }) => id === callId);
  const socket = client.sockets.get(chatId);
  if (step && socket) sendAnswer(client, socket, run.id, step);
}

/**
 * Sends the answers that were given before the page was reloaded. They may have been lost with the old page,
 * and the run would wait forever. The service ignores an answer that it already has.
 */
export function repeatAnswers(client: ChatClient, chatId: string, socket: ChatSocket): void {
  for (const run of Object.values(client.latest(chatId)?.runs ?? {})) {
    if (!isActiveRunStatus(run.status)) continue;
    for (const step of run.steps.filter(isGateStep)) {
      const isSent = client.answeredCalls.has(callKey({ run_id: run.id, call_id: step.id }));
      if (!isSent && !hasLaterEvent(run, step)) sendAnswer(client, socket, run.id, step);
    }
  }
}

function isGateStep(step: RunStep): step is GateStep {
  return step.type === 'approval' || step.type === 'safety_check' || step.type === 'question';
}

/**
 * Whether a later event of the run refers to the request, which means that the answer has arrived. The
 * service sends no event for the answer to an approval.
 */
function hasLaterEvent(run: AgentRun, { id, seq = 0 }: GateStep): boolean {
  return bufferedEvents(run.id).some(
    (event) =>
      'call_id' in event &&
      event.call_id === id &&
      event.type !== 'user.question_held' &&
      (event.seq ?? 0) > seq,
  );
}
