import { yieldToEventLoop } from './yieldToEventLoop';

export interface SliceOptions {
  readonly signal?: AbortSignal;
  readonly onProgress?: (done: number, total: number) => void;
}

const SLICE_MS = 20;

/**
 * Runs a long loop in slices, so that the page stays responsive. Rejects with an "AbortError" when aborted.
 */
export async function eachInSlices<Item>(
  items: readonly Item[],
  work: (item: Item) => void,
  { signal, onProgress }: SliceOptions = {},
): Promise<void> {
  let start = performance.now();
  for (const [place, item] of items.entries()) {
    if (signal?.aborted) throw new DOMException('aborted', 'AbortError');
    work(item);
    if (performance.now() - start < SLICE_MS) continue;
    onProgress?.(place + 1, items.length);
    await yieldToEventLoop();
    start = performance.now();
  }
  if (signal?.aborted) throw new DOMException('aborted', 'AbortError');
}
