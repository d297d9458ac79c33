import type { ToolStep } from '../../../client/runTypes';
import { isLookAtModelStep, isViewImageStep } from '../../model/toolSteps';
import { ModelShots, StepImages, StepScreenshot } from '../pictures/StepPictures';
import { StepInput } from './StepInput';
import { StepOutput } from './StepOutput';
import { StepRefChips } from './StepRefChips';
import { StepSummary } from './StepSummary';

export interface StepDetailProps {
  readonly step: ToolStep;
  readonly chatId: string;
}

/** Shows the details of an expanded tool row. Parts that have nothing to show for the step render nothing. */
export function ToolStepDetail(props: StepDetailProps) {
  const { step } = props;
  if (isViewImageStep(step)) return <StepImages step={step} />;
  if (isLookAtModelStep(step)) return <ModelShots step={step} />;
  return (
    <div className="flex flex-col gap-2 pt-1 pb-3 pl-6 text-base text-ink-2 [overflow-wrap:anywhere]">
      <StepInput {...props} />
      <StepOutput {...props} />
      <StepScreenshot step={step} />
      <StepSummary {...props} />
      <StepRefChips {...props} />
    </div>
  );
}
