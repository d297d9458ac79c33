import { type RefObject, useEffect, useRef } from 'react';

/** Keeps the active tab visible in its row, also when the row becomes narrower. */
export function useKeptInView<Tab extends HTMLElement>(isActive: boolean): RefObject<Tab | null> {
  const tab = useRef<Tab>(null);
  useEffect(() => {
    const row = tab.current?.parentElement;
    if (!isActive || !row) return;
    // The observer also fires once at the start.
    const sizes = new ResizeObserver(() =>
      tab.current?.scrollIntoView({ block: 'nearest', inline: 'nearest' }),
    );
    sizes.observe(row);
    return () => sizes.disconnect();
  }, [isActive]);
  return tab;
}
