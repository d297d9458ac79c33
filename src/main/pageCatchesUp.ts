import type { ShellPage } from '../shell/shell';

/** Bytes that may wait on the way to a page before whoever prints has to wait, too. */
const LAG_LIMIT = 256 * 1024;
const LOOK_EVERY_MS = 16;

/** Null while the page keeps up; else ends when it has caught up or is gone, or when nobody prints any more. */
export function pageCatchesUp(page: ShellPage, hasEnded = () => false): Promise<void> | null {
  const lags = () => !page.destroyed && page.backlog > LAG_LIMIT && !hasEnded();
  if (!lags()) return null;
  return new Promise((resolve) => {
    const timer = setInterval(() => {
      if (lags()) return;
      clearInterval(timer);
      resolve();
    }, LOOK_EVERY_MS).unref();
  });
}
