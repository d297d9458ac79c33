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
 * Kinds of rows that don't fade in. Narration was already visible as a streamed draft, and a group replaces
 * the row of its first call.
 */
const KINDS_WITHOUT_FADE: ReadonlySet<StepItem['kind']> = new Set(['narration', 'group']);

/** Number of rows above which rows out of view are not laid out. */
const MANY_ROWS = 100;

export interface StepListProps {
  readonly steps: readonly RunStep[];
  readonly ctx: StepContext;
  readonly animate?: boolean;
  readonly emptyLabel?: string;
}

export const StepList = memo(function StepList({ steps, ctx, animate = true, emptyLabel }: StepListProps) {
  // Only reuses unchanged groups of the last render, so a render that React discards does no harm.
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
  /** Whether the row belongs to a long list, where rows out of view are not laid out. */
  readonly isFar: boolean;
}

const contentOf = (item: StepItem) => (item.kind === 'group' ? item.steps : item.step);

/**
 * Shows one item. Items are created again for each render but keep their content, so comparing the content
 * means that only new rows are drawn.
 */
const Row = memo(
  function Row({ item, ctx, animate, isFar }: RowProps) {
    return (
      <div
        className={cn(
          animate && !KINDS_WITHOUT_FADE.has(item.kind) && 'row-in',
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
