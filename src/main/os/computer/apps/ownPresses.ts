import { setTimeout as wait } from 'node:timers/promises';
import type { MainWindows } from '../../../windows';
import { ToolError } from '../../toolError';

/** Keeps agents from answering their own requests when they press controls in our windows. */
export interface OwnPresses {
  /**
   * Runs a press in one of our windows. Meanwhile, and shortly afterwards, all pages ignore clicks and keys on
   * everything that only the user may decide. Throws without pressing if a page doesn't confirm this in time, and
   * after the press if a page has ignored it.
   */
  withoutAnswers<Result>(press: () => Promise<Result>): Promise<Result>;
  /** Called when a page ignores clicks and keys on the user's decisions. */
  pageReady(pageId: number, pressId: unknown): void;
  /** Called when a page has ignored a click or key during a press. */
  pageIgnored(pressId: unknown): void;
}

const PAGE_PATIENCE_MS = 2000;
/** Time in ms after a press within which a page reports that it has ignored the press. */
const REPORT_MS = 300;

export function createOwnPresses(mainWindows: MainWindows['mainWindows']): OwnPresses {
  let lastId = 0;
  /** Pages that haven't confirmed the current press yet. */
  let missing = new Set<number>();
  let onAllReady = () => {};
  let onIgnored = () => {};

  const tellPages = (phase: 'begin' | 'end') => {
    for (const { page } of mainWindows()) page.push('COMPUTER_OWN_PRESS', lastId, phase);
  };

  return {
    async withoutAnswers(press) {
      lastId += 1;
      missing = new Set(mainWindows().map(({ page }) => page.id));
      let patience: NodeJS.Timeout | undefined;
      const ready = new Promise<void>((resolve, reject) => {
        onAllReady = resolve;
        const refusal = 'A window of Dolva doesn’t respond, so nothing was pressed. Try again later.';
        patience = setTimeout(() => reject(new ToolError('exec_failed', refusal)), PAGE_PATIENCE_MS);
      });
      const ignored = new Promise<true>((resolve) => {
        onIgnored = () => resolve(true);
      });
      try {
        tellPages('begin');
        if (missing.size > 0) await ready;
        const result = await press();
        if (await Promise.race([ignored, wait(REPORT_MS, false)])) {
          const refusal = 'Dolva has ignored this press, because only the user may do this. Ask the user.';
          throw new ToolError('permission_denied', refusal);
        }
        return result;
      } finally {
        clearTimeout(patience);
        tellPages('end');
      }
    },

    pageReady(pageId, pressId) {
      if (pressId !== lastId) return;
      missing.delete(pageId);
      if (missing.size === 0) onAllReady();
    },

    pageIgnored(pressId) {
      if (pressId === lastId) onIgnored();
    },
  };
}
