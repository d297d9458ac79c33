import type { ChatSocket } from '../ChatSocket';
import { answerFrame } from '../gateAnswers';
import { bufferedEvents } from '../history';
import { isActiveRunStatus } from '../runs';
import type { AgentRun, GateStep, RunStep } from '../runTypes';
import type { ChatClient } from './ChatClient';

export function sendAnswer(client: ChatClient, socket: ChatSocket, step: GateStep): void {
  const frame = answerFrame(step);
  if (!frame) return;
  client.answeredCalls.add(step.id);
  socket.send(frame);
}

/**
 * Sends what the user had answered before the page was loaded anew: it may have gone down with the old page,
 * and the run would wait for ever. What did arrive counts once.
 */
export function repeatAnswers(client: ChatClient, chatId: string, socket: ChatSocket): void {
  for (const run of Object.values(client.latest(chatId)?.runs ?? {})) {
    if (!isActiveRunStatus(run.status)) continue;
    for (const step of run.steps) {
      if (isGateStep(step) && !client.answeredCalls.has(step.id) && !isTold(run, step)) {
        sendAnswer(client, socket, step);
      }
    }
  }
}

function isGateStep(step: RunStep): step is GateStep {
  return step.type === 'approval' || step.type === 'safety_check' || step.type === 'question';
}

/** The service tells of questions alone that they were answered. */
function isTold(run: AgentRun, { type, id }: GateStep): boolean {
  if (type !== 'question') return false;
  return bufferedEvents(run.id).some((event) => event.type === 'user.answered' && event.call_id === id);
}
