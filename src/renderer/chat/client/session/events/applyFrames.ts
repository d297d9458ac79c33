import type { RunFrame, ServiceFrame } from '../../../../../shared/protocol/frames';
import { UNKNOWN_FAILURE } from '../../../../app/backend/userErrorMessage';
import { callKey } from '../../ChatSocket';
import { applyRunEvent } from '../../runs/applyRunEvent';
import { isForeignGate, isGate, withoutDesktop } from '../../runs/foreignGates';
import { isAlwaysAskKind } from '../../runs/gates';
import { bufferEvents, hasEvent } from '../../runs/history';
import { newAgentRun } from '../../runs/newRun';
import { isOwnRun } from '../../runs/ownRuns';
import { isActiveRunStatus, isFinishedRunStatus } from '../../runs/runStatus';
import { findStep } from '../../runs/stepList';
import { toolStepOfCall } from '../../runs/toolSteps';
import type { AgentRun } from '../../runTypes';
import type { ChatSession } from '../../sessionTypes';
import { updateComputerUse } from '../agent/computerUse';
import { repeatAnswer } from '../agent/sendAnswer';
import { type ChatClient, reportFailure } from '../ChatClient';
import { withAllHeld, withoutPending } from '../sending/delivery';
import { withRun } from '../sessionRecords';
import { resumeQueue } from './catchUp';
import { loadHistory, loadNames } from './loadHistory';
import { withMessages } from './messages';
import { loadScreenshot } from './pictures';
import { handleRunEnd } from './runEnd';

/** Events that a run may send while it waits for the user. All others show that it continues. */
const WHILE_WAITING: readonly ServiceFrame['type'][] = ['user.question_held', 'run.metrics'];

/** Time in ms after which a message is sent again if the service was still ending the run before it. */
const SEND_AGAIN_MS = 5_000;

/** An action that runs after the session has been written. */
type Effect = () => void;

/** Applies the frames that arrived for a chat, and writes its session once. */
export function applyFrames(client: ChatClient, chatId: string, frames: readonly ServiceFrame[]): void {
  const before = client.session(chatId);
  if (!before) return;
  const effects: Effect[] = [];
  let session = before;
  for (const frame of frames) {
    // An unreadable frame must not affect the ones after it.
    attempt(() => {
      session = handleChatFrame(client, session, frame, effects);
    });
  }
  if (session !== before) client.write(session);
  effects.forEach(attempt);
}

function attempt(action: () => void): void {
  try {
    action();
  } catch (error) {
    reportFailure(error);
  }
}

function handleChatFrame(
  client: ChatClient,
  session: ChatSession,
  frame: ServiceFrame,
  effects: Effect[],
): ChatSession {
  if (frame.type === 'error') return refused(client, session, frame, effects);
  if (!('run_id' in frame) || !frame.run_id) return session;
  const old = session.runs[frame.run_id];
  if (old && isKnown(old, frame)) return session;
  const isOthers = () => isOwnRun(session.messages, frame.run_id, client.environment.userId()) === false;
  if (isForeignGate(frame, client.machineId) || (isGate(frame) && isOthers())) {
    if (!old || !isActiveRunStatus(old.status)) return session;
    const { machine_id = old.machine_id } = frame;
    return withRun(session, { ...old, waits_elsewhere: true, ...(machine_id && { machine_id }) });
  }

  const start =
    old?.waits_elsewhere && !WHILE_WAITING.includes(frame.type)
      ? { ...old, waits_elsewhere: false }
      : (old ?? newRun(session.chatId, frame));
  bufferEvents(frame.run_id, [frame]);
  const isElsewhere = isOthers() || (frame.machine_id ?? client.machineId) !== client.machineId;
  const changed = applyRunEvent(start, frame);
  const applied = isElsewhere ? withoutDesktop(changed) : changed;
  // The service may repeat requests that were already answered, when it sends a page the frames that it has
  // missed.
  const run = isGate(frame) ? client.answers.restoreIn(applied) : applied;
  addEffects(client, session, { old, run, frame }, effects);
  return withRun(withMessages(session, frame), run);
}

/** Whether the history already contains an event, which the service may send again after a reconnection. */
function isKnown(run: AgentRun, { run_id, seq }: RunFrame): boolean {
  if (!seq || seq < 0) return false;
  return hasEvent(run_id, seq) || seq < (run.history_oldest_seq ?? 0);
}

function newRun(chatId: string, frame: RunFrame): AgentRun {
  const run = newAgentRun({ id: frame.run_id, chat_id: chatId });
  if (frame.type !== 'run.started') return run;
  const { model, reasoning_effort, client_run_id } = frame;
  return { ...run, model, reasoning_effort, client_run_id, started_at: frame.started_at || run.started_at };
}

function refused(
  client: ChatClient,
  session: ChatSession,
  { client_run_id, code, message }: Extract<ServiceFrame, { readonly type: 'error' }>,
  effects: Effect[],
): ChatSession {
  const isBusy = code === 'run_already_active' && client_run_id !== undefined;
  if (code !== 'unknown_call_id' && !isBusy)
    effects.push(() => client.environment.toast.error(message || code || UNKNOWN_FAILURE));
  if (client_run_id === undefined || client_run_id !== session.pendingClientRunId) return session;
  if (!isBusy) return withAllHeld(session);
  // Another run began first, perhaps in another window. The message waits in the queue for its end.
  if (session.activeRunId === null) {
    effects.push(() => void setTimeout(() => resumeQueue(client, session.chatId), SEND_AGAIN_MS));
  }
  return withoutPending(session);
}

interface Applied {
  readonly old: AgentRun | undefined;
  readonly run: AgentRun;
  readonly frame: RunFrame;
}

function addEffects(
  client: ChatClient,
  { chatId, projectId, workspace }: ChatSession,
  { old, run, frame }: Applied,
  effects: Effect[],
): void {
  const isFinished = isFinishedRunStatus(run.status);
  switch (frame.type) {
    case 'run.started':
      effects.push(() => loadNames(client, projectId, frame.message ? [frame.message] : []));
      break;
    case 'subagent.started':
      if (workspace) {
        const { subagent_id, folder } = frame;
        effects.push(() => {
          if (!client.isOwnRun(chatId, run.id)) return;
          dolva.workspace.ensureSubagent(workspace.subagents, subagent_id, folder ?? '').catch(reportFailure);
        });
      }
      break;
    case 'tool.call': {
      const { open_path, subagent_id } = frame;
      if (open_path && !subagent_id) {
        effects.push(() => {
          // The run may continue in the background while another project is open.
          const isShown = !client.hiddenChats.has(chatId);
          if (isShown && client.isOwnRun(chatId, run.id)) {
            client.environment.openFileTab(open_path, { chatId });
          }
        });
      }
      break;
    }
    case 'approval.request':
      if (
        client.environment.settings().approvalModeOf(projectId) === 'auto' &&
        !isAlwaysAskKind(frame.kind) &&
        !isFinished &&
        findStep(run.steps, 'approval', frame.call_id)?.resolved === undefined
      ) {
        effects.push(() => {
          if (!client.isOwnRun(chatId, run.id)) return;
          client.actions.respondApproval(chatId, run.id, frame.call_id, true, 'backend', { auto: true });
        });
      }
      break;
    case 'user.answered': {
      const { answer } = (old && findStep(old.steps, 'question', frame.call_id)) ?? {};
      if (frame.timed_out && answer && client.answeredCalls.has(callKey(frame))) {
        effects.push(() => {
          client.actions.appendToComposer(chatId, { text: answer, attachments: [] });
          client.environment.toast.message('Your answer came too late. It is in the message field.');
        });
      }
      break;
    }
    case 'tool.result': {
      const path = frame.image?.path;
      if (path && !toolStepOfCall(run, frame.call_id)?.screenshot) {
        effects.push(() => void loadScreenshot(client, chatId, run.id, frame.call_id, path));
      }
      break;
    }
  }
  if (isGate(frame) && !isFinished) effects.push(() => repeatAnswer(client, chatId, run, frame.call_id));
  // The run began while this page was not connected, so its beginning is loaded.
  if (!old && frame.type !== 'run.started' && (frame.seq ?? 0) > 1 && !client.searchedRuns.has(run.id)) {
    client.searchedRuns.add(run.id);
    effects.push(() => void loadHistory(client, chatId));
  }
  if (isFinished && !(old && isFinishedRunStatus(old.status))) {
    effects.push(() => handleRunEnd(client, chatId, run));
  }
  if (run.computer_active !== (old?.computer_active ?? false)) {
    effects.push(() => updateComputerUse(client));
  }
}
