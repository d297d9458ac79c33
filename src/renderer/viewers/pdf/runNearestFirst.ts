interface Waiting {
  readonly element: Element;
  readonly start: () => void;
}

const waiting = new Set<Waiting>();
let busy = false;

/**
 * Runs the requests to the worker one after the other, beginning with the one whose element is closest to the
 * middle of the window. Aborted requests are skipped and return undefined.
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
    // Set before the next request starts, so that no other one can start in between.
    busy = next !== undefined;
    next?.start();
  }
}

function distance(element: Element): number {
  const { top, bottom } = element.getBoundingClientRect();
  return Math.abs(top + bottom - window.innerHeight);
}
