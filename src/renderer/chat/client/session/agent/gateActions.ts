import {
  addLocalApproval,
  answerQuestionStep,
  cleanAnswers,
  hasPurpose,
  holdQuestionStep,
  isAlwaysAskKind,
  isOsPermissionKind,
  resolveGate,
} from '../../runs/gates';
import { isActiveRunStatus, isFinishedRunStatus } from '../../runs/runStatus';
import { findStep } from '../../runs/stepList';
import { toolStepOfCall } from '../../runs/toolSteps';
import type { GateStep } from '../../runTypes';
import type { ChatSessions } from '../../sessionTypes';
import type { ChatClient } from '../ChatClient';
import { liveSocketFor } from '../connection';
import { sendAnswer } from './sendAnswer';

type GateActions = Pick<
  ChatSessions,
  | 'respondApproval'
  | 'approvePendingApprovals'
  | 'showLocalApproval'
  | 'settleLocalApproval'
  | 'respondSafetyCheck'
  | 'answerQuestion'
  | 'holdQuestion'
  | 'takeAnswer'
>;

/** Actions for the user's answers to the agent's requests. */
export function gateActions(client: ChatClient): GateActions {
  function send(chatId: string, runId: string, type: GateStep['type'], callId: string): void {
    const step = findStep(client.session(chatId)?.runs[runId]?.steps ?? [], type, callId);
    if (step) sendAnswer(client, liveSocketFor(client, chatId), runId, step);
  }

  return {
    respondApproval(chatId, runId, callId, approved, source, { auto = false } = {}) {
      const run = client.latest(chatId)?.runs[runId];
      const step = run && findStep(run.steps, 'approval', callId);
      if (!run || (approved && step && !hasPurpose(step))) return;
      if (source === 'local') dolva.approvals.respond(callId, approved);
      else client.answers.remember(runId, callId, auto ? 'auto' : approved);
      if (approved && step?.kind === 'subagents') {
        client.environment.settings().setSubagentsEnabled(true);
      }
      client.changeRun(chatId, runId, (latest) => resolveGate(latest, 'approval', callId, approved, auto));
      send(chatId, runId, 'approval', callId);
    },

    approvePendingApprovals() {
      client.batches.flush();
      const { approvalModeOf } = client.environment.settings();
      for (const { chatId, projectId, runs } of client.sessions()) {
        if (approvalModeOf(projectId) !== 'auto') continue;
        for (const run of Object.values(runs)) {
          if (!isActiveRunStatus(run.status) || !client.isOwnRun(chatId, run.id)) continue;
          for (const step of run.steps) {
            if (step.type !== 'approval' || step.resolved !== undefined || isAlwaysAskKind(step.kind))
              continue;
            client.actions.respondApproval(chatId, run.id, step.id, true, step.source, { auto: true });
          }
        }
      }
    },

    showLocalApproval({ id, kind, detail, call_id, run_id }) {
      client.batches.flush();
      const session = client.sessions().find(({ runs }) => run_id in runs);
      const run = session?.runs[run_id];
      // The request may arrive after the end of its run, which must not start waiting again.
      if (!run || isFinishedRunStatus(run.status)) return false;
      const subagentId = toolStepOfCall(run, call_id)?.subagent_id;
      client.changeRun(session.chatId, run_id, (latest) =>
        addLocalApproval(latest, id, detail, kind, subagentId),
      );
      const mode = client.environment.settings().approvalModeOf(session.projectId);
      if (mode === 'auto' && !isOsPermissionKind(kind)) {
        client.actions.respondApproval(session.chatId, run_id, id, true, 'local', { auto: true });
      }
      return true;
    },

    settleLocalApproval(id, approved) {
      client.batches.flush();
      for (const { chatId, runs } of client.sessions()) {
        const run = Object.values(runs).find(({ steps }) => findStep(steps, 'approval', id));
        if (!run) continue;
        client.changeRun(chatId, run.id, (latest) => resolveGate(latest, 'approval', id, approved));
        return true;
      }
      return false;
    },

    respondSafetyCheck(chatId, runId, callId, approved) {
      if (!client.session(chatId)) return;
      client.answers.remember(runId, callId, approved);
      client.changeRun(chatId, runId, (run) => resolveGate(run, 'safety_check', callId, approved));
      send(chatId, runId, 'safety_check', callId);
    },

    answerQuestion(chatId, runId, callId, given, selections) {
      if (!client.session(chatId)) return;
      const answers = cleanAnswers(given);
      client.answers.remember(runId, callId, answers);
      client.changeRun(chatId, runId, (run) => answerQuestionStep(run, callId, answers, selections));
      send(chatId, runId, 'question', callId);
    },

    takeAnswer(id, answer) {
      client.answers.take(id, answer);
      for (const { chatId, runs } of client.sessions()) {
        for (const run of Object.values(runs)) {
          const answered = client.answers.restoreIn(run);
          if (answered !== run) client.changeRun(chatId, run.id, () => answered);
        }
      }
    },

    holdQuestion(chatId, runId, callId) {
      if (!client.session(chatId)) return;
      liveSocketFor(client, chatId).send({ type: 'user.question_hold', call_id: callId });
      client.changeRun(chatId, runId, (run) => holdQuestionStep(run, callId));
    },
  };
}
