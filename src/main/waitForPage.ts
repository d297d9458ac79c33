import type { ShellPage } from '../shell/shell';

/** Maximum number of bytes on their way to a page before the sender has to wait. */
const LAG_LIMIT = 256 * 1024;
const LOOK_EVERY_MS = 16;

/** Whether more data is on its way to the page than it should be. */
export function isBehind(page: ShellPage): boolean {
  return !page.destroyed && page.backlog > LAG_LIMIT;
}

/**
 * Returns null if the page keeps up. Otherwise returns a promise that resolves when the page has caught up or
 * is closed, or when `hasEnded` returns true.
 */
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
