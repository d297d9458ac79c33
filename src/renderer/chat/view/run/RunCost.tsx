import { ChevronRight } from 'lucide-react';
import { useState } from 'react';
import { cn } from '../../../kit/cn';
import { Tooltip, TooltipContent, TooltipTrigger } from '../../../kit/controls/Tooltip';
import { formatCost, formatCount } from '../../../kit/text/text';
import { isActiveRunStatus } from '../../client/runs/runStatus';
import type { AgentRun } from '../../client/runTypes';

/** Returns the cost of a run, or null if it is unknown. */
function knownCost({ cost_usd, status }: Pick<AgentRun, 'cost_usd' | 'status'>): number | null {
  // A cost of 0 means that an active run has not been priced yet.
  return cost_usd || (cost_usd === 0 && !isActiveRunStatus(status)) ? cost_usd : null;
}

/** Shows the cost and the tokens of a run, for developers. */
export function RunCost({ run }: { readonly run: AgentRun }) {
  const { usage, cost_lines = [] } = run;
  const cost = knownCost(run);
  if (cost === null && !usage) return null;
  const tokens = (usage?.input_tokens ?? 0) + (usage?.output_tokens ?? 0);
  return (
    <Tooltip>
      <TooltipTrigger className="rounded-xs text-ink-3 text-sm tabular-nums hover:text-ink-2">
        {cost === null ? `${formatCount(tokens)} tok` : formatCost(cost)}
      </TooltipTrigger>
      <TooltipContent className="w-80 max-w-none p-3 tabular-nums">
        <Row name="Spent" value={cost === null ? 'Pricing…' : formatCost(cost)} />
        {usage && (
          <div className="mt-2 grid grid-cols-2 gap-x-6 gap-y-1 opacity-80">
            <Row name="Input" value={formatCount(usage.input_tokens ?? 0)} />
            <Row name="Output" value={formatCount(usage.output_tokens ?? 0)} />
            <Row name="Reasoning" value={formatCount(usage.reasoning_tokens ?? 0)} />
            <Row name="Cached" value={formatCount(usage.cached_tokens ?? 0)} />
          </div>
        )}
        {cost_lines.length > 0 && <CostLines lines={cost_lines} />}
      </TooltipContent>
    </Tooltip>
  );
}

function Row({ name, value }: { readonly name: string; readonly value: string }) {
  return (
    <div className="flex justify-between gap-3">
      <span>{name}</span>
      <span>{value}</span>
    </div>
  );
}

function CostLines({ lines }: { readonly lines: NonNullable<AgentRun['cost_lines']> }) {
  const [open, setOpen] = useState(false);
  return (
    <div className="mt-2 border-current/20 border-t pt-2">
      <button
        type="button"
        aria-expanded={open}
        className="flex items-center gap-1"
        onMouseDown={(event) => event.preventDefault()}
        onClick={() => setOpen(!open)}
      >
        Details <ChevronRight aria-hidden="true" className={cn('size-3', open && 'rotate-90')} />
      </button>
      {open && (
        <ul className="mt-1 max-h-64 overflow-y-auto">
          {lines.map(({ name, model, cost_usd }, at) => (
            // biome-ignore lint/suspicious/noArrayIndexKey: the order is fixed, and names may repeat.
            <li key={at} className="flex justify-between gap-3 py-0.5">
              <span className="truncate">
                {name}
                {model && <span className="opacity-60"> · {model}</span>}
              </span>
              <span>{formatCost(cost_usd)}</span>
            </li>
          ))}
        </ul>
      )}
    </div>
  );
}
