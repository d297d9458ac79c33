import { ChevronRight } from 'lucide-react';
import { useState } from 'react';
import { cn } from '../../../kit/cn';
import type { RunStep } from '../../client/runTypes';
import { Reveal } from '../Reveal';
import { StepList } from '../run/StepList';
import type { StepContext } from '../run/stepContext';
import '../run/run.css';

export interface StepGroupRowProps {
  readonly verb: string;
  readonly time: string;
  readonly steps: readonly RunStep[];
  readonly ctx: StepContext;
  /** Whether the steps are visible at first. Afterwards the user decides. */
  readonly defaultOpen: boolean;
}

/** Shows all steps of an agent below one line that says how long they took. */
export function StepGroupRow({ verb, time, steps, ctx, defaultOpen }: StepGroupRowProps) {
  const [open, setOpen] = useState(defaultOpen);
  return (
    <div>
      <button
        type="button"
        aria-expanded={open}
        className="-mx-1.5 flex items-center gap-1 rounded-sm px-1.5 py-1 text-ink-3 hover:text-ink-2"
        onClick={() => setOpen(!open)}
      >
        {verb} <span className="tabular-nums">{time}</span>
        <ChevronRight
          aria-hidden="true"
          className={cn('size-3.5 transition-[rotate]', open && 'rotate-90')}
        />
      </button>
      <Reveal open={open}>
        <div className="run-body">
          <StepList steps={steps} ctx={ctx} animate={false} />
        </div>
      </Reveal>
    </div>
  );
}
