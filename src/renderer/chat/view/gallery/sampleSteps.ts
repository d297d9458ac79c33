import type { ApprovalStep, NarrationStep, QuestionStep, ToolStep } from '../../client/runTypes';

let steps = 0;
const nextId = () => `step-${++steps}`;

export function says(text: string): NarrationStep {
  return { type: 'narration', id: nextId(), text };
}

export function tool(
  kind: string,
  detail: string | null,
  more: Partial<ToolStep> & { readonly name?: string } = {},
): ToolStep {
  const { name, ...rest } = more;
  return {
    type: 'tool',
    id: nextId(),
    kind,
    label: name ?? kind,
    detail,
    status: 'ok',
    ...(name && { exec_kind: 'function', exec_name: name }),
    ...rest,
  };
}

export function approvalStep(kind: string, detail: string, more: Partial<ApprovalStep> = {}): ApprovalStep {
  return { type: 'approval', id: nextId(), source: 'backend', kind, detail, ...more };
}

export function questionStep(
  questions: QuestionStep['questions'],
  more: Partial<QuestionStep> = {},
): QuestionStep {
  const [first] = questions;
  return {
    type: 'question',
    id: nextId(),
    question: first?.question ?? '',
    options: first?.options ?? null,
    questions,
    askedAt: Date.now(),
    ...more,
  };
}
