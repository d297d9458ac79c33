import type { Question } from '../../shared/lifecycle';
import type { DesktopShell, ShellWindow } from '../../shell/shell';
import type { HandlersOf } from '../handlers/handler';
import { createKeepAwake } from '../os/keepAwake';

const STOP_WAIT_MS = 3000;

export interface RunRegistry {
  readonly handlers: HandlersOf<'runs'>;
  /**
   * Starts to delay quits while agents are running. Call it before other parts listen for the quit, so that
   * they can check `quitHeld`.
   */
  start(): void;
  registerRunWindow(window: ShellWindow): void;
  anyRunsActive(): boolean;
  /** Whether a page is waiting for the user to approve an action of the agent. */
  anyGateOpen(): boolean;
  /** Whether the quit is delayed because agents are running. Clean-up must then wait for the next quit. */
  quitHeld(): boolean;
  /** Resolves when the window's page has stopped its runs, or after three seconds. */
  stopRunsOf(window: ShellWindow): Promise<void>;
  /** Stops the runs of all windows. Afterwards the app can quit without a delay. */
  stopAllRuns(): Promise<void>;
}

/**
 * Keeps windows and the app open until their pages have stopped all agent runs. Only the pages can stop a run
 * properly.
 */
export function createRunRegistry(
  shell: DesktopShell,
  keepAwake = createKeepAwake(process.platform),
): RunRegistry {
  const activeRuns = new Map<number, number>();
  const pagesWithGate = new Set<number>();
  const windows = new Set<ShellWindow>();
  const pendingStops = new Map<number, () => void>();
  let lastStopId = 0;
  let quitting: 'no' | 'stopping' | 'done' = 'no';

  const isBusy = (window: ShellWindow): boolean => !window.destroyed && activeRuns.has(window.page.id);
  const anyRunsActive = (): boolean => [...windows].some(isBusy);
  const quitHeld = (): boolean => quitting !== 'done' && anyRunsActive();

  const stopRunsOf = async (window: ShellWindow): Promise<void> => {
    if (!isBusy(window)) return;
    lastStopId += 1;
    const id = lastStopId;
    await new Promise<void>((resolve) => {
      const timer = setTimeout(resolve, STOP_WAIT_MS);
      pendingStops.set(id, () => {
        clearTimeout(timer);
        resolve();
      });
      window.page.push('RUNS_STOP_ALL', id);
    });
    pendingStops.delete(id);
  };

  const stopAllRuns = async (): Promise<void> => {
    if (quitting === 'done') return;
    await Promise.all([...windows].map(stopRunsOf));
    quitting = 'done';
  };

  const holdQuit = async (question: Question): Promise<void> => {
    if (!quitHeld()) {
      quitting = 'done';
      return;
    }
    question.refuse();
    if (quitting === 'stopping') return;
    quitting = 'stopping';
    await stopAllRuns();
    shell.app.quit();
  };

  return {
    handlers: {
      RUNS_ACTIVE: ({ page }, count, isGateOpen) => {
        if (isGateOpen === true) pagesWithGate.add(page.id);
        else pagesWithGate.delete(page.id);
        const whole = Number.isFinite(count) ? Math.floor(count) : 0;
        if (whole > 0) activeRuns.set(page.id, whole);
        else activeRuns.delete(page.id);
        keepAwake(anyRunsActive());
      },
      RUNS_STOPPED: (_caller, id) => pendingStops.get(id)?.(),
    },
    start() {
      shell.app.onBeforeQuit.on((question) => void holdQuit(question));
    },
    registerRunWindow(window) {
      let stopping = false;
      windows.add(window);
      window.onClose.on((question) => {
        if (quitting === 'done' || !isBusy(window)) return;
        question.refuse();
        if (stopping) return;
        stopping = true;
        void stopRunsOf(window).then(() => {
          if (!window.destroyed) window.destroy();
        });
      });
      window.onClosed.on(() => {
        windows.delete(window);
        activeRuns.delete(window.page.id);
        pagesWithGate.delete(window.page.id);
        keepAwake(anyRunsActive());
      });
    },
    anyRunsActive,
    anyGateOpen: () => pagesWithGate.size > 0,
    quitHeld,
    stopRunsOf,
    stopAllRuns,
  };
}
