import { PERMISSION_KINDS } from '../../../../shared/records/tools';
import type { AgentRun, ApprovalStep, GateStep, RunStep, SafetyCheckStep } from '../runTypes';
import { findStep, positionOf, putStep, replaceStep, updateStep } from './stepList';

const OS_PERMISSION_KINDS: readonly string[] = PERMISSION_KINDS.map((kind) => `os_permission_${kind}`);

export function isOsPermissionKind(kind: string): boolean {
  return OS_PERMISSION_KINDS.includes(kind);
}

/** Whether an approval always needs the user, whatever the approval mode. */
export function isAlwaysAskKind(kind: string): boolean {
  return kind === 'subagents' || isOsPermissionKind(kind);
}

/** Whether a step is still waiting for the user's answer. */
export function isOpenGate(step: RunStep): step is GateStep {
  switch (step.type) {
    case 'approval':
    case 'safety_check':
      return step.resolved === undefined;
    case 'question':
      return step.answer === undefined && !step.timedOut;
    default:
      return false;
  }
}

/** Whether any agent of the run is waiting for the user. */
export function hasOpenGate(steps: readonly RunStep[]): boolean {
  return steps.some(isOpenGate);
}

/**
 * Whether a request says what the user would agree to. For a few kinds of approvals the heading is enough,
 * and a safety check needs at least one reason.
 */
export function hasPurpose(step: ApprovalStep | SafetyCheckStep): boolean {
  if (step.type === 'safety_check') return step.checks.some(({ code, message }) => (code + message).trim());
  return step.detail.trim() !== '' || isAlwaysAskKind(step.kind);
}

export function resolveGate(
  run: AgentRun,
  type: 'approval' | 'safety_check',
  id: string,
  approved: boolean,
  auto = false,
): AgentRun {
  const step = findStep(run.steps, type, id);
  if (!step) return run;
  const resolved = { ...step, resolved: approved, ...(auto && type === 'approval' && { auto }) };
  return resumeIfAnswered({
    ...run,
    steps: replaceStep(run.steps, positionOf(run.steps, type, id), resolved),
  });
}

/** Returns trimmed answers without the empty ones, as they are sent and stored. */
export function cleanAnswers(answers: string | readonly string[]): readonly string[] {
  return [answers].flat().flatMap((answer) => answer.trim() || []);
}

export function answerQuestionStep(
  run: AgentRun,
  id: string,
  given: string | readonly string[],
  selections?: readonly (readonly string[] | null)[] | null,
): AgentRun {
  const answers = cleanAnswers(given);
  const steps = updateStep(run.steps, 'question', id, (step) => ({
    ...step,
    answers,
    answer: answers.join('\n'),
    selections: selections ?? step.selections,
  }));
  return resumeIfAnswered({ ...run, steps });
}

export function holdQuestionStep(run: AgentRun, id: string): AgentRun {
  return {
    ...run,
    steps: updateStep(run.steps, 'question', id, (step) => ({ ...step, held: true })),
  };
}

export function timeOutQuestionStep(run: AgentRun, id: string): AgentRun {
  const steps = updateStep(run.steps, 'question', id, ({ answer: _, ...step }) => ({
    ...step,
    answers: null,
    timedOut: true,
  }));
  return resumeIfAnswered({ ...run, steps });
}

/** Adds a request from the core on this computer to the steps of the run that needs it. */
export function addLocalApproval(
  run: AgentRun,
  id: string,
  detail: string,
  kind: string,
  subagentId?: string,
): AgentRun {
  const step: ApprovalStep = {
    type: 'approval',
    id,
    source: 'local',
    kind,
    detail,
    ...(subagentId && { subagent_id: subagentId }),
  };
  return { ...run, status: 'waiting_user', steps: putStep(run.steps, step) };
}

/** Sets the run back to running once no request is open. Several agents may ask at the same time. */
function resumeIfAnswered(run: AgentRun): AgentRun {
  return run.status === 'waiting_user' && !hasOpenGate(run.steps) ? { ...run, status: 'running' } : run;
}
