import { type ComponentProps, type ReactNode, useCallback, useState } from 'react';
import { cn } from '../../kit/cn';

export interface FittingRowProps extends ComponentProps<'div'> {
  /** A button for the parts that have no room: this one and all behind it. It keeps its place when it isn't needed. */
  more(from: number): ReactNode;
}

/** Shows as many of its parts as fit side by side. Each of them has to be one element. */
export function FittingRow({ more, className, ...rest }: FittingRowProps) {
  const [ref, from] = useFitting();
  return (
    <>
      <div
        ref={ref}
        className={cn(
          // Whatever wraps lies below the row, out of sight.
          'relative flex min-w-0 flex-1 flex-wrap content-start gap-y-12 overflow-hidden [&>[inert]]:invisible',
          className,
        )}
        {...rest}
      />
      <span className={cn('flex shrink-0', from === null && 'invisible')}>{more(from ?? 0)}</span>
    </>
  );
}

/** The first part without room, null when all fit. Nobody can reach those that wrap. */
function useFitting(): readonly [
  ref: (row: HTMLElement | null) => (() => void) | undefined,
  from: number | null,
] {
  const [from, setFrom] = useState<number | null>(null);
  const ref = useCallback((row: HTMLElement | null) => {
    if (!row) return;
    const sizes = new ResizeObserver(() => {
      const parts = [...row.children].filter((part) => part instanceof HTMLElement);
      for (const part of parts) {
        // One that is wider than the row stays in it, and would be cut off.
        part.inert = part.offsetTop >= row.clientHeight || part.offsetWidth > row.clientWidth + 1;
      }
      const first = parts.findIndex(({ inert }) => inert);
      setFrom(first < 0 ? null : first);
    });
    const observe = () => {
      sizes.disconnect();
      // Each of them tells its first size, too.
      for (const element of [row, ...row.children]) sizes.observe(element);
    };
    observe();
    const parts = new MutationObserver(observe);
    parts.observe(row, { childList: true });
    return () => {
      parts.disconnect();
      sizes.disconnect();
    };
  }, []);
  return [ref, from];
}
