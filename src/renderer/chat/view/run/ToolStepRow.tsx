import { useState } from 'react';
import { showToolDetailsFlag } from '../../../app/settings/buildFlags';
import type { ToolStep } from '../../client/runTypes';
import { toolPhrase } from '../model/toolPhrase';
import { isLookAtModelStep, isViewImageStep, toolCategory } from '../model/toolSteps';
import { Reveal } from '../Reveal';
import { CategoryIcon } from './CategoryIcon';
import { ToolStepDetail } from './detail/ToolStepDetail';
import { LineRemark, RowLine } from './RowLine';

const REMARKS: Readonly<Record<ToolStep['status'], string | null>> = {
  running: null,
  ok: null,
  error: '· failed',
  cancelled: '· stopped',
};

function hasStepDetail(step: ToolStep): boolean {
  return Boolean(step.detail || step.summary || step.screenshot) || step.kind === 'shell_call';
}

function canOpen(step: ToolStep): boolean {
  return hasStepDetail(step) && (showToolDetailsFlag || isViewImageStep(step) || isLookAtModelStep(step));
}

export interface ToolStepRowProps {
  readonly step: ToolStep;
  readonly chatId: string;
  readonly nested?: boolean;
}

export function ToolStepRow({ step, chatId, nested }: ToolStepRowProps) {
  const [open, setOpen] = useState(false);
  const phrase = toolPhrase(step);
  const remark = REMARKS[step.status];
  const opens = canOpen(step);
  return (
    <div>
      <RowLine
        icon={<CategoryIcon category={toolCategory(step)} />}
        text={phrase}
        title={phrase}
        running={step.status === 'running'}
        nested={nested}
        quiet
        open={open}
        onToggle={opens ? () => setOpen(!open) : undefined}
      >
        {remark && <LineRemark>{remark}</LineRemark>}
      </RowLine>
      <Reveal open={open && opens}>
        <ToolStepDetail step={step} chatId={chatId} />
      </Reveal>
    </div>
  );
}
