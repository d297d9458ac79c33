import type { LiveState } from '../../../shared/cad/live';
import { cn } from '../../kit/cn';

export interface LiveBadgeProps {
  readonly status: Pick<LiveState, 'state' | 'message'>;
  /** Whether the view still lacks changes that are being read. */
  readonly isUpdating?: boolean;
  readonly className?: string;
}

/** Shows whether a view follows the document that is open in its CAD program. */
export function LiveBadge({ status: { state, message }, isUpdating = false, className }: LiveBadgeProps) {
  const isLive = state === 'live';
  const isBehind = isLive && isUpdating;
  return (
    <span
      title={isBehind ? 'The latest changes are being read and appear soon.' : message}
      className={cn(
        'inline-flex h-7 shrink-0 items-center gap-1.5 rounded-full bg-hover px-2.5 text-[11.5px]',
        className,
      )}
    >
      <span
        aria-hidden="true"
        className={cn('size-2 rounded-full', isBehind ? 'bg-warning' : isLive ? 'bg-[#2fb36b]' : 'bg-ink-3')}
      />
      {isBehind ? 'Updating…' : isLive ? 'Live' : 'Not live'}
    </span>
  );
}
