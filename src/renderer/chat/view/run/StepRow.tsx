import { memo } from 'react';
import type { SubagentStep, ToolStep } from '../../client/runTypes';
import { SubagentRow } from './SubagentRow';
import type { StepContext } from './stepContext';
import { ToolStepRow } from './ToolStepRow';

export interface StepRowProps {
  readonly step: ToolStep | SubagentStep;
  readonly ctx: StepContext;
  readonly nested?: boolean;
}

export const StepRow = memo(function StepRow({ step, ctx, ...row }: StepRowProps) {
  if (step.type === 'subagent') return <SubagentRow step={step} ctx={ctx} />;
  return <ToolStepRow step={step} chatId={ctx.chatId} {...row} />;
});
