/** What a cancelled load or build rejects with. Whoever cancelled it drops the error silently. */
export const aborted = () => new DOMException('aborted', 'AbortError');

export const isAbort = (error: unknown) => error instanceof Error && error.name === 'AbortError';

export function throwIfAborted(signal: AbortSignal | undefined): void {
  if (signal?.aborted) throw aborted();
}
