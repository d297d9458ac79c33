import { useStore } from 'zustand';
import { ToolOutputStore, toolOutputFor } from '../../../client/ToolOutputStore';
import { ToolOutputBlock } from './ToolOutputBlock';
import type { StepDetailProps } from './ToolStepDetail';

export function StepOutput({ step }: StepDetailProps) {
  const text = useStore(ToolOutputStore, toolOutputFor(step.id));
  return text ? <ToolOutputBlock text={text} /> : null;
}
