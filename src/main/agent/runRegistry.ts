import type { Question } from '../../shared/lifecycle';
import type { DesktopShell, ShellWindow } from '../../shell/shell';
import type { HandlersOf } from '../handlers/handler';
import { createKeepAwake } from '../os/keepAwake';

const STOP_WAIT_MS = 3000;

export interface RunRegistry {
  readonly handlers: HandlersOf<'runs'>;
  /** Call it before anything else follows the quit, so that the others can ask `quitHeld`. */
  start(): void;
  registerRunWindow(window: ShellWindow): void;
  anyRunsActive(): boolean;
  /** A page waits for the user's decision about what an agent may do. */
  anyGateOpen(): boolean;
  /** True while a quit is put off for running agents; whoever cleans up waits for the next one. */
  quitHeld(): boolean;
  /** Ends when the window's page has stopped its runs, or after three seconds. */
  stopRunsOf(window: ShellWindow): Promise<void>;
  /** Stops the runs of every window, after which the app may quit without asking. */
  stopAllRuns(): Promise<void>;
}

/**
 * Only the pages know how to stop their runs properly. This keeps a window, and the app, open until they
 * have done so.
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
