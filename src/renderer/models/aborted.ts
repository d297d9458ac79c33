/**
 * Returns the error with which a cancelled load or build rejects. The caller that cancelled it ignores the
 * error.
 */
export const aborted = () => new DOMException('aborted', 'AbortError');

export const isAbort = (error: unknown) => error instanceof Error && error.name === 'AbortError';

export function throwIfAborted(signal: AbortSignal | undefined): void {
  if (signal?.aborted) throw aborted();
}
