import { memo, type ReactNode, useRef } from 'react';
import { cn } from '../../../kit/cn';
import type { RunStep } from '../../client/runTypes';
import { GateCard } from '../gates/GateCard';
import { AnswerText } from '../markdown/AnswerText';
import { groupTranscriptItems, type StepItem } from '../model/stepItems';
import { PieceBoundary } from '../PieceBoundary';
import { PeerMessageRow } from './PeerMessageRow';
import { StepRow } from './StepRow';
import type { StepContext } from './stepContext';
import { ToolGroupRow } from './ToolGroupRow';

/**
 * What a new row does not fade in with: narration stood there as a streamed draft before, and a group takes
 * the place of its first call's row.
 */
const STANDING: ReadonlySet<StepItem['kind']> = new Set(['narration', 'group']);

/** From here on, rows out of view are not laid out. */
const MANY_ROWS = 100;

export interface StepListProps {
  readonly steps: readonly RunStep[];
  readonly ctx: StepContext;
  readonly animate?: boolean;
  readonly emptyLabel?: string;
}

export const StepList = memo(function StepList({ steps, ctx, animate = true, emptyLabel }: StepListProps) {
  // Only groups that did not change are taken from it, so a render that React throws away does no harm.
  const previous = useRef<readonly StepItem[]>([]);
  const items = groupTranscriptItems(steps, previous.current);
  previous.current = items;

  if (items.length === 0) return emptyLabel ? <p className="text-ink-3">{emptyLabel}</p> : null;
  const isFar = items.length > MANY_ROWS;
  return items.map((item) => <Row key={item.key} item={item} ctx={ctx} animate={animate} isFar={isFar} />);
});

interface RowProps {
  readonly item: StepItem;
  readonly ctx: StepContext;
  readonly animate: boolean;
  /** One of many, which is not laid out while it is out of view. */
  readonly isFar: boolean;
}

const contentOf = (item: StepItem) => (item.kind === 'group' ? item.steps : item.step);

/** Items are made anew each time, but not what they hold: with thousands of rows only the new ones are drawn. */
const Row = memo(
  function Row({ item, ctx, animate, isFar }: RowProps) {
    return (
      <div
        className={cn(
          animate && !STANDING.has(item.kind) && 'row-in',
          isFar && item.kind !== 'gate' && 'row-far',
        )}
        data-step={item.kind}
      >
        <PieceBoundary of={contentOf(item)}>{rowOf(item, ctx)}</PieceBoundary>
      </div>
    );
  },
  (a, b) =>
    a.ctx === b.ctx &&
    a.animate === b.animate &&
    a.isFar === b.isFar &&
    a.item.kind === b.item.kind &&
    contentOf(a.item) === contentOf(b.item),
);

function rowOf(item: StepItem, ctx: StepContext): ReactNode {
  switch (item.kind) {
    case 'narration':
      return <AnswerText content={item.step.text.trim()} />;
    case 'call':
    case 'subagent':
      return <StepRow step={item.step} ctx={ctx} />;
    case 'group':
      return <ToolGroupRow steps={item.steps} ctx={ctx} />;
    case 'peer_message':
      return <PeerMessageRow step={item.step} ctx={ctx} />;
    case 'gate':
      return <GateCard step={item.step} ctx={ctx} />;
  }
}
