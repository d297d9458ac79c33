import type { ToolStep } from '../../../client/runTypes';
import { StepInput } from './StepInput';
import { StepOutput } from './StepOutput';
import { StepSummary } from './StepSummary';

export interface StepDetailProps {
  readonly step: ToolStep;
  readonly chatId: string;
}

/** What an opened tool row shows under its line. A piece without anything to say about the step draws nothing. */
export function ToolStepDetail(props: StepDetailProps) {
  return (
    <div className="flex flex-col gap-2 pt-1 pb-3 pl-6 text-base text-ink-2 [overflow-wrap:anywhere]">
      <StepInput {...props} />
      <StepOutput {...props} />
      <StepSummary {...props} />
    </div>
  );
}
