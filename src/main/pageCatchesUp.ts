import type { ShellPage } from '../shell/shell';

/** Bytes that may wait on the way to a page before whoever prints has to wait, too. */
const LAG_LIMIT = 256 * 1024;
const LOOK_EVERY_MS = 16;

/** Whether much of what was sent to the page is still on its way. */
export function isBehind(page: ShellPage): boolean {
  return !page.destroyed && page.backlog > LAG_LIMIT;
}

/** Null while the page keeps up; else ends when it has caught up or is gone, or when nobody prints any more. */
export function waitForPage(page: ShellPage, hasEnded = () => false): Promise<void> | null {
  const lags = () => isBehind(page) && !hasEnded();
  if (!lags()) return null;
  return new Promise((resolve) => {
    const timer = setInterval(() => {
      if (lags()) return;
      clearInterval(timer);
      resolve();
    }, LOOK_EVERY_MS).unref();
  });
}
