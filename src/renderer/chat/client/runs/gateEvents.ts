import type { AgentQuestion } from '../../../../shared/protocol/frames';
import type { AgentRun, GateStep, QuestionStep } from '../runTypes';
import { eventTime } from './eventTime';
import { answerQuestionStep, holdQuestionStep, timeOutQuestionStep } from './gates';
import type { EventFrame, EventHandlers } from './handlers';
import { endPause, startPause } from './pauses';
import { finishReasoning } from './reasoning';
import { agentOf, findStep, putStep } from './stepList';

/** Handlers for the events at which the agent waits for the user. */
export const gateEvents = {
  'approval.request': (run, frame) =>
    waitForAnswer(run, {
      type: 'approval',
      id: frame.call_id,
      source: 'backend',
      kind: frame.kind,
      detail: frame.detail,
      purpose: frame.purpose,
      ...originOf(frame),
    }),

  'computer.safety_check': (run, frame) =>
    waitForAnswer(run, {
      type: 'safety_check',
      id: frame.call_id,
      checks: frame.checks,
      ...originOf(frame),
    }),

  'user.question': (run, frame) => {
    const old = findStep(run.steps, 'question', frame.call_id);
    const next = waitForAnswer(run, questionStep(frame, old));
    return frame.pauses_clock && !old ? startPause(next, eventTime(frame)) : next;
  },

  'user.question_held': (run, frame) => holdQuestionStep(run, frame.call_id),

  'user.answered': (run, frame) => {
    const next = endPause(run, eventTime(frame));
    if (frame.timed_out) return timeOutQuestionStep(next, frame.call_id);
    const answers = frame.answers?.length ? frame.answers : (frame.answer ?? '');
    return answerQuestionStep(next, frame.call_id, answers, frame.selections);
  },
} satisfies EventHandlers<'approval' | 'computer' | 'user'>;

function waitForAnswer(run: AgentRun, step: GateStep): AgentRun {
  const next = finishReasoning(run, agentOf(step));
  return { ...next, status: 'waiting_user', steps: putStep(next.steps, step) };
}

function originOf(frame: { readonly seq?: number; readonly subagent_id?: string }) {
  return { seq: frame.seq, ...(frame.subagent_id && { subagent_id: frame.subagent_id }) };
}

function questionStep(frame: EventFrame<'user.question'>, old: QuestionStep | undefined): QuestionStep {
  const only: AgentQuestion = { question: frame.question ?? '', options: frame.options ?? null };
  const questions = frame.questions?.length ? frame.questions : [only];
  const first = questions[0] ?? only;
  return {
    // An answered or held question stays so when the service sends it again.
    ...old,
    type: 'question',
    id: frame.call_id,
    question: first.question || only.question,
    options: first.options ?? only.options,
    questions,
    askedAt: old?.askedAt ?? eventTime(frame),
    windowMs: frame.window_s && frame.window_s > 0 ? frame.window_s * 1000 : old?.windowMs,
    ...originOf(frame),
  };
}
