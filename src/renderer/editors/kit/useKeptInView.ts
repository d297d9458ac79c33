import { type RefObject, useEffect, useRef } from 'react';

/** For the tab in front: its row scrolls to it, also when the row gets narrower, as it does for its "»". */
export function useKeptInView<Tab extends HTMLElement>(isActive: boolean): RefObject<Tab | null> {
  const tab = useRef<Tab>(null);
  useEffect(() => {
    const row = tab.current?.parentElement;
    if (!isActive || !row) return;
    // Also tells the first size, at once.
    const sizes = new ResizeObserver(() =>
      tab.current?.scrollIntoView({ block: 'nearest', inline: 'nearest' }),
    );
    sizes.observe(row);
    return () => sizes.disconnect();
  }, [isActive]);
  return tab;
}
