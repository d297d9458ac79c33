import { rememberQuestionAnswers } from '../questionAnswers';
import { isActiveRunStatus, isAlwaysAskKind, isFinishedRunStatus, isOsPermissionKind } from '../runs';
import {
  addLocalApproval,
  answerQuestionStep,
  cleanAnswers,
  holdQuestionStep,
  resolveGate,
} from '../runs/gates';
import { findStep } from '../runs/stepList';
import { toolStepOfCall } from '../runs/toolSteps';
import type { ChatSessions } from '../sessionTypes';
import type { ChatClient } from './ChatClient';
import { liveSocketFor } from './connection';

type GateActions = Pick<
  ChatSessions,
  | 'respondApproval'
  | 'approvePendingApprovals'
  | 'showLocalApproval'
  | 'settleLocalApproval'
  | 'respondSafetyCheck'
  | 'answerQuestion'
  | 'holdQuestion'
>;

/** The user's answers where the agent waits for them. */
export function gateActions(client: ChatClient): GateActions {
  return {
    respondApproval(chatId, runId, callId, approved, source, { auto = false } = {}) {
      const run = client.latest(chatId)?.runs[runId];
      if (!run) return;
      if (source === 'local') dolva.approvals.respond(callId, approved);
      else liveSocketFor(client, chatId).send({ type: 'approval.response', call_id: callId, approved });
      if (approved && findStep(run.steps, 'approval', callId)?.kind === 'subagents') {
        client.around.settings().setSubagentsEnabled(true);
      }
      client.changeRun(chatId, runId, (latest) => resolveGate(latest, 'approval', callId, approved, auto));
    },

    approvePendingApprovals() {
      client.batches.flush();
      for (const { chatId, runs } of client.sessions()) {
        for (const run of Object.values(runs)) {
          if (!isActiveRunStatus(run.status)) continue;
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
      // The question may cross with the end of its run, which must not begin to wait again.
      if (!run || isFinishedRunStatus(run.status)) return false;
      const subagentId = toolStepOfCall(run, call_id)?.subagent_id;
      client.changeRun(session.chatId, run_id, (latest) =>
        addLocalApproval(latest, id, detail, kind, subagentId),
      );
      if (client.around.settings().approvalMode === 'auto' && !isOsPermissionKind(kind)) {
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
      const type = 'computer.safety_check_response';
      liveSocketFor(client, chatId).send({ type, call_id: callId, approved });
      client.changeRun(chatId, runId, (run) => resolveGate(run, 'safety_check', callId, approved));
    },

    answerQuestion(chatId, runId, callId, given, selections) {
      if (!client.session(chatId)) return;
      const answers = cleanAnswers(given);
      rememberQuestionAnswers(runId, callId, answers);
      liveSocketFor(client, chatId).send({
        type: 'user.answer',
        call_id: callId,
        answer: answers[0] ?? '',
        answers,
        ...(selections && { selections }),
      });
      client.changeRun(chatId, runId, (run) => answerQuestionStep(run, callId, answers, selections));
    },

    holdQuestion(chatId, runId, callId) {
      if (!client.session(chatId)) return;
      liveSocketFor(client, chatId).send({ type: 'user.question_hold', call_id: callId });
      client.changeRun(chatId, runId, (run) => holdQuestionStep(run, callId));
    },
  };
}
