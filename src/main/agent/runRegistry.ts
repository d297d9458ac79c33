import { Notice, type Question } from '../../shared/lifecycle';
import { textsOf } from '../../shared/read';
import type { DesktopShell, ShellWindow } from '../../shell/shell';
import type { HandlersOf } from '../handlers/handler';
import { createKeepAwake } from '../os/keepAwake';

const STOP_WAIT_MS = 3000;
/**
 * Time in ms after which a run is abandoned if no page shows it. After a reload, the page only shows a run again
 * when the user opens its project.
 */
const ABANDONED_MS = 2 * 60_000;

export interface RunRegistry {
  readonly handlers: HandlersOf<'runs'>;
  /**
   * Starts to delay quits while agents are running. Call it after the parts that ask the user, who may cancel,
   * and before those that clean up.
   */
  start(): void;
  registerRunWindow(window: ShellWindow): void;
  anyRunsActive(): boolean;
  /** Returns an open window that shows the run, or null if there is none. */
  windowShowing(runId: string): ShellWindow | null;
  /** Called with the id of a run that no page has shown for two minutes. It may also have ended. */
  readonly onAbandoned: Notice<[runId: string]>;
  /** Whether a page is waiting for the user to approve an action of the agent. */
  anyGateOpen(): boolean;
}

/** The active runs that a page shows. */
interface ShownRuns {
  readonly count: number;
  readonly ids: readonly string[];
}

/**
 * Keeps windows and the app open until their pages have stopped all agent runs. Only the pages can stop a run
 * properly.
 */
export function createRunRegistry(
  shell: DesktopShell,
  keepAwake = createKeepAwake(process.platform),
): RunRegistry {
  const activeRuns = new Map<number, ShownRuns>();
  const onAbandoned = new Notice<[runId: string]>();
  /** Timers of the runs that no page shows, keyed by run id. */
  const abandoning = new Map<string, NodeJS.Timeout>();
  const pagesWithGate = new Set<number>();
  const windows = new Set<ShellWindow>();
  /** Windows that close as soon as their runs have stopped. */
  const closing = new Set<ShellWindow>();
  /** Windows that are closing without stopping their runs, because another window shows them as well. */
  const leaving = new Set<ShellWindow>();
  const pendingStops = new Map<number, () => void>();
  let lastStopId = 0;
  let quitting: 'no' | 'stopping' | 'done' = 'no';

  const isBusy = (window: ShellWindow): boolean => !window.destroyed && activeRuns.has(window.page.id);
  const anyRunsActive = (): boolean => [...windows].some(isBusy);

  const windowsShowing = (runId: string): readonly ShellWindow[] =>
    [...windows].filter(
      (window) =>
        !window.destroyed &&
        !closing.has(window) &&
        !leaving.has(window) &&
        activeRuns.get(window.page.id)?.ids.includes(runId),
    );

  const isShown = (runId: string): boolean => [...activeRuns.values()].some(({ ids }) => ids.includes(runId));

  /** Replaces the active runs that a page shows. */
  const setRuns = (pageId: number, shown: ShownRuns | null): void => {
    const before = activeRuns.get(pageId)?.ids ?? [];
    if (shown) activeRuns.set(pageId, shown);
    else activeRuns.delete(pageId);
    keepAwake(anyRunsActive());
    for (const id of shown?.ids ?? []) clearTimeout(abandoning.get(id));
    for (const id of before.filter((each) => !isShown(each))) {
      abandoning.set(id, setTimeout(() => onAbandoned.emit(id), ABANDONED_MS).unref());
    }
  };

  /** Returns the runs of a closing window that continue, because another window shows them as well. */
  const keptRuns = (window: ShellWindow): readonly string[] =>
    (activeRuns.get(window.page.id)?.ids ?? []).filter((id) =>
      windowsShowing(id).some((other) => other !== window),
    );

  /** Resolves when the window's page has stopped its runs, or after three seconds. */
  const stopRunsOf = async (window: ShellWindow, kept: readonly string[]): Promise<void> => {
    lastStopId += 1;
    const id = lastStopId;
    await new Promise<void>((resolve) => {
      const timer = setTimeout(resolve, STOP_WAIT_MS);
      pendingStops.set(id, () => {
        clearTimeout(timer);
        resolve();
      });
      window.page.push('RUNS_STOP_ALL', id, kept);
    });
    pendingStops.delete(id);
  };

  const holdQuit = async (question: Question): Promise<void> => {
    // The user may still cancel.
    if (question.refused) return;
    if (quitting === 'done' || !anyRunsActive()) {
      quitting = 'done';
      return;
    }
    question.refuse();
    if (quitting === 'stopping') return;
    quitting = 'stopping';
    await Promise.all([...windows].filter(isBusy).map((window) => stopRunsOf(window, [])));
    quitting = 'done';
    shell.app.quit();
  };

  return {
    handlers: {
      RUNS_ACTIVE: ({ page }, count, isGateOpen, runIds) => {
        if (isGateOpen === true) pagesWithGate.add(page.id);
        else pagesWithGate.delete(page.id);
        const whole = Number.isFinite(count) ? Math.floor(count) : 0;
        setRuns(page.id, whole > 0 ? { count: whole, ids: textsOf(runIds) } : null);
      },
      RUNS_STOPPED: (_caller, id) => pendingStops.get(id)?.(),
    },
    start() {
      shell.app.onBeforeQuit.on((question) => void holdQuit(question));
    },
    registerRunWindow(window) {
      windows.add(window);
      window.onClose.on((question) => {
        if (question.refused || quitting === 'done' || !isBusy(window)) return;
        const kept = keptRuns(window);
        if (activeRuns.get(window.page.id)?.count === kept.length) {
          leaving.add(window);
          return;
        }
        question.refuse();
        if (closing.has(window)) return;
        closing.add(window);
        void stopRunsOf(window, kept).then(() => {
          if (!window.destroyed) window.destroy();
        });
      });
      window.onClosed.on(() => {
        windows.delete(window);
        closing.delete(window);
        leaving.delete(window);
        pagesWithGate.delete(window.page.id);
        setRuns(window.page.id, null);
      });
    },
    anyRunsActive,
    windowShowing: (runId) => windowsShowing(runId)[0] ?? null,
    onAbandoned,
    anyGateOpen: () => pagesWithGate.size > 0,
  };
}
