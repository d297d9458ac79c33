import type { StepDetailProps } from './ToolStepDetail';

export function StepSummary({ step }: StepDetailProps) {
  const summary = step.summary?.trim();
  if (!summary || summary === step.detail?.trim()) return null;
  return <p className="selectable whitespace-pre-wrap">{summary}</p>;
}
