import { type ComponentProps, type ReactNode, useCallback, useState } from 'react';
import { cn } from '../../kit/cn';

export interface FittingRowProps extends ComponentProps<'div'> {
  /**
   * Returns a button for the hidden parts, beginning with the part at index `from`. Its space stays reserved
   * when no part is hidden.
   */
  more(from: number): ReactNode;
}

/** Shows as many parts as fit in a row. Each part must be a single element. */
export function FittingRow({ more, className, ...rest }: FittingRowProps) {
  const [ref, from] = useFitting();
  return (
    <>
      <div
        ref={ref}
        className={cn(
          // Parts that don't fit wrap to a line below the row, which is clipped. The margin leaves space for focus
          // rings.
          'relative flex min-w-0 flex-1 flex-wrap content-start gap-y-12 overflow-clip [overflow-clip-margin:3px] [&>[inert]]:invisible',
          className,
        )}
        {...rest}
      />
      <span className={cn('flex shrink-0', from === null && 'invisible')}>{more(from ?? 0)}</span>
    </>
  );
}

/**
 * Returns the index of the first part that doesn't fit, or null if all fit. Hidden parts are made inert, so
 * that they can't be focused.
 */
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
        // A part wider than the row doesn't wrap, but would be cut off.
        part.inert = part.offsetTop >= row.clientHeight || part.offsetWidth > row.clientWidth + 1;
      }
      const first = parts.findIndex(({ inert }) => inert);
      setFrom(first < 0 ? null : first);
    });
    const observe = () => {
      sizes.disconnect();
      // A new observer also reports the initial size of each element.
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
