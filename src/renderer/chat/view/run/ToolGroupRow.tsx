import { memo, useState } from 'react';
import type { ToolCategory } from '../../../../shared/records/tools';
import type { ToolStep } from '../../client/runTypes';
import { categoryCounts, groupPhrase } from '../model/groupPhrase';
import { Reveal } from '../Reveal';
import { CategoryIcon } from './CategoryIcon';
import { LineRemark, RowLine } from './RowLine';
import { StepRow } from './StepRow';
import type { StepContext } from './stepContext';

/** Returns the category with the most steps, or the first one if several have as many. */
function mainCategory(steps: readonly ToolStep[]): ToolCategory {
  const [first = ['tool', 0] as const, ...others] = categoryCounts(steps);
  return others.reduce((most, next) => (next[1] > most[1] ? next : most), first)[0];
}

export interface ToolGroupRowProps {
  readonly steps: readonly ToolStep[];
  readonly ctx: StepContext;
  readonly defaultOpen?: boolean;
}

export const ToolGroupRow = memo(function ToolGroupRow({
  steps,
  ctx,
  defaultOpen = false,
}: ToolGroupRowProps) {
  const [open, setOpen] = useState(defaultOpen);
  const phrase = groupPhrase(steps);
  const failures = steps.filter((step) => step.status === 'error').length;
  return (
    <div>
      <RowLine
        icon={<CategoryIcon category={mainCategory(steps)} />}
        text={phrase}
        title={phrase}
        running={steps.some((step) => step.status === 'running')}
        open={open}
        onToggle={() => setOpen(!open)}
      >
        <LineRemark>{steps.length}</LineRemark>
        {failures > 0 && <LineRemark>· {failures} failed</LineRemark>}
      </RowLine>
      <Reveal open={open}>
        <div className="ml-[7px] border-line-strong border-l pb-1 pl-4">
          {steps.map((step) => (
            <StepRow key={`${step.type}-${step.id}`} step={step} ctx={ctx} nested />
          ))}
        </div>
      </Reveal>
    </div>
  );
});
