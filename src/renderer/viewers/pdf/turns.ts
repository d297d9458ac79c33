interface Waiting {
  readonly element: Element;
  readonly start: () => void;
}

const waiting = new Set<Waiting>();
let busy = false;

/**
 * Asks the worker for one thing after the other. What lies nearest to the middle of the window comes first;
 * what is no longer wanted is not asked for, and answers nothing.
 */
export async function runNearestFirst<Value>(
  element: Element,
  signal: AbortSignal,
  ask: () => Promise<Value>,
): Promise<Value | undefined> {
  if (busy) await new Promise<void>((start) => waiting.add({ element, start }));
  busy = true;
  try {
    return signal.aborted ? undefined : await ask();
  } finally {
    const [next] = [...waiting].sort((a, b) => distance(a.element) - distance(b.element));
    if (next) waiting.delete(next);
    // Nobody may slip in between the two.
    busy = next !== undefined;
    next?.start();
  }
}

function distance(element: Element): number {
  const { top, bottom } = element.getBoundingClientRect();
  return Math.abs(top + bottom - window.innerHeight);
}
