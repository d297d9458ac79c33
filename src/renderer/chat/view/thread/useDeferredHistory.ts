import { useEffect, useState } from 'react';

/**
 * Number of entries that fill the view, and number that can be added at a time without a noticeable delay.
 */
const FIRST = 8;
const MORE = 3;

/**
 * Returns how many of the oldest entries are not rendered yet. Rendering a long history at once would block
 * the page for a second, so its end is shown first and the rest is added above it, out of view.
 */
export function useDeferredHistory(total: number, history: string): number {
  const [state, setState] = useState({ history, waiting: Math.max(0, total - FIRST) });
  if (state.history !== history) setState({ history, waiting: Math.max(0, total - FIRST) });
  const { waiting } = state;
  useEffect(() => {
    if (waiting === 0) return;
    const timer = setTimeout(() => setState({ history, waiting: Math.max(0, waiting - MORE) }));
    return () => clearTimeout(timer);
  }, [history, waiting]);
  return waiting;
}
