import { useStore } from 'zustand';
import { contentLanguage } from '../../../../kit/text/contentLanguage';
import type { ToolStep } from '../../../client/runTypes';
import { ToolOutputStore, toolOutputFor } from '../../../client/ToolOutputStore';
import { isLookAtModelStep, isViewImageStep } from '../../model/toolSteps';
import { ModelShots, StepImages, StepScreenshot } from '../pictures/StepPictures';
import { StepInput } from './StepInput';
import { StepRefChips } from './StepRefChips';
import { ToolOutputBlock } from './ToolOutputBlock';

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

function StepOutput({ step }: StepDetailProps) {
  const text = useStore(ToolOutputStore, toolOutputFor(step.id));
  return text ? <ToolOutputBlock text={text} /> : null;
}

function StepSummary({ step }: StepDetailProps) {
  const summary = step.summary?.trim();
  if (!summary || summary === step.detail?.trim()) return null;
  return (
    <p {...contentLanguage} className="selectable whitespace-pre-wrap">
      {summary}
    </p>
  );
}
