interface Waiting {
  readonly element: Element;
  readonly start: () => void;
}

const waiting = new Set<Waiting>();
let busy = false;

/**
 * One drawing after the other, since each takes its share of every frame. The one nearest to the middle of the
 * window comes first, and one that is no longer wanted does nothing.
 */
export async function inTurn(
  element: Element,
  signal: AbortSignal,
  work: () => Promise<void>,
): Promise<void> {
  if (busy) await new Promise<void>((start) => waiting.add({ element, start }));
  busy = true;
  try {
    if (!signal.aborted) await work();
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
