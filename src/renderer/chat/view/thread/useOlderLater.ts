import { useEffect, useState } from 'react';

/** What fills the view, and what is drawn at a time without being felt. */
const FIRST = 8;
const MORE = 3;

/**
 * How many of the oldest entries are not drawn yet. A long history would hold the page up for a second if it
 * came at once; so its end shows first, and the rest follows above it, out of sight.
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
