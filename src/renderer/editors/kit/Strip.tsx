import './strip.css';
import { ChevronsLeft, ChevronsRight } from 'lucide-react';
import { type ComponentProps, useCallback, useRef, useState } from 'react';
import { cn } from '../../kit/cn';
import { scrollSideways } from '../../kit/scrollSideways';

type Rest = 'none' | 'behind' | 'before';

/**
 * Row of controls that scrolls sideways if the editor is narrow, also with the mouse wheel. A "»" button then
 * scrolls to the next controls, and from the last ones back to the start.
 */
export function Strip({ className, ...rest }: ComponentProps<'div'>) {
  const row = useRef<HTMLDivElement>(null);
  const [hidden, setHidden] = useState<Rest>('none');
  const follow = useCallback((element: HTMLDivElement | null) => {
    row.current = element;
    if (!element) return;
    const measure = () => {
      const { scrollLeft, clientWidth, scrollWidth } = element;
      const isWhole = scrollWidth <= clientWidth + 1;
      setHidden(isWhole ? 'none' : scrollLeft + clientWidth < scrollWidth - 1 ? 'behind' : 'before');
    };
    const sizes = new ResizeObserver(measure);
    const observe = () => {
      sizes.disconnect();
      for (const part of [element, ...element.children]) sizes.observe(part);
    };
    observe();
    const parts = new MutationObserver(observe);
    parts.observe(element, { childList: true });
    element.addEventListener('scroll', measure, { passive: true });
    return () => {
      parts.disconnect();
      sizes.disconnect();
      element.removeEventListener('scroll', measure);
    };
  }, []);

  function goOn(): void {
    const { current } = row;
    if (hidden === 'before') current?.scrollTo({ left: 0 });
    else current?.scrollBy({ left: current.clientWidth * 0.8 });
  }

  return (
    <>
      <div
        ref={follow}
        className={cn(
          'flex min-w-0 flex-1 items-center overflow-x-auto [scrollbar-width:none]',
          // The browser would keep the fade of the last scroll position after everything fits again.
          hidden !== 'none' && 'side-strip',
          className,
        )}
        onWheel={scrollSideways}
        {...rest}
      />
      {hidden !== 'none' && (
        <button
          type="button"
          aria-label={hidden === 'behind' ? 'More' : 'Back to the first'}
          title={hidden === 'behind' ? 'More' : 'Back to the first'}
          className="focus-inset flex w-6 shrink-0 items-center justify-center text-ink-2 hover:bg-hover hover:text-ink"
          onClick={goOn}
        >
          {hidden === 'behind' ? <ChevronsRight className="size-4" /> : <ChevronsLeft className="size-4" />}
        </button>
      )}
    </>
  );
}
