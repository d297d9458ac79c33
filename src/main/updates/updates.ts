import type { Owner } from '../../shared/lifecycle';
import type { UpdateState } from '../../shared/records/app';
import type { DesktopShell, ShellUpdates, ShellWindow, UpdateNotice } from '../../shell/shell';
import type { RunRegistry } from '../agent/runRegistry';
import type { HandlersOf } from '../handlers/handler';
import type { MainWindows } from '../windows';

export interface Updates {
  readonly handlers: HandlersOf<'updates'>;
  /** Starts checking for updates regularly. Further calls have no effect. */
  start(): void;
  /** Checks for an update at the user's request. */
  check(): Promise<UpdateState>;
  /** Installs a downloaded update. Does nothing if there is none. */
  install(): Promise<void>;
}

export interface UpdateFacts {
  readonly shell: Pick<DesktopShell, 'app' | 'loadUpdates'>;
  readonly windows: MainWindows;
  readonly runs: Pick<RunRegistry, 'anyRunsActive'>;
  readonly owner: Owner;
}

const CHECK_EVERY_MS = 10_000;

/**
 * Informs the windows about new versions. An update found right after the start is installed automatically.
 */
export function createUpdates({ shell, windows, runs, owner }: UpdateFacts): Updates {
  let isSetUp = false;
  let feed: ShellUpdates | null = null;
  let state: UpdateState = { phase: 'idle', version: null, percent: null, message: null };
  let isFirstCheck = false;
  let foundAtStart = false;

  const enter = (next: Partial<UpdateState> & Pick<UpdateState, 'phase'>) => {
    state = { version: state.version, percent: null, message: null, ...next };
    for (const { page } of windows.mainWindows()) page.push('UPDATE_STATE', state);
  };

  const take = (notice: UpdateNotice) => {
    switch (notice.kind) {
      case 'checking':
        if (!['available', 'downloading', 'downloaded'].includes(state.phase)) enter({ phase: 'checking' });
        return;
      case 'available':
        foundAtStart ||= isFirstCheck;
        enter({ phase: 'available', version: notice.version, autoRestart: foundAtStart });
        return;
      case 'none':
        enter({ phase: 'upToDate', version: null });
        return;
      case 'progress':
        enter({ phase: 'downloading', percent: notice.percent, autoRestart: foundAtStart });
        return;
      case 'downloaded': {
        const autoRestart = foundAtStart && !runs.anyRunsActive();
        enter({ phase: 'downloaded', version: notice.version, percent: 100, autoRestart });
        if (autoRestart) void install();
        return;
      }
      case 'error': {
        const message = notice.message || 'Update failed.';
        console.warn('[update]', message);
        enter({ phase: 'error', message });
        return;
      }
      default:
        notice satisfies never;
    }
  };

  const check = async (isUserAsking: boolean) => {
    if (feed && state.phase !== 'downloading' && state.phase !== 'downloaded') {
      await feed.check(isUserAsking).catch((error: unknown) => console.warn('[update] check failed:', error));
    }
    return state;
  };

  const install = async () => {
    // Quitting asks the user and stops all runs first.
    if (state.phase === 'downloaded') feed?.quitAndInstall();
  };

  const checkRegularly = () => {
    const first = setTimeout(async () => {
      isFirstCheck = true;
      await check(false);
      isFirstCheck = false;
      const regular = setInterval(check, CHECK_EVERY_MS, false);
      owner.own(() => clearInterval(regular));
    }, CHECK_EVERY_MS);
    owner.own(() => clearTimeout(first));
  };

  const setUp = async (load: () => Promise<ShellUpdates>) => {
    try {
      feed = await load();
    } catch (error) {
      console.warn('[update] unavailable:', error);
      return;
    }
    owner.own(feed.onNotice.on(take));
    // A reloaded page has lost the state, so it is sent again.
    const pushStateAfterLoading = ({ page }: ShellWindow) =>
      page.onLoaded.on(() => page.push('UPDATE_STATE', state));
    windows.mainWindows().forEach(pushStateAfterLoading);
    owner.own(windows.onOpened.on(pushStateAfterLoading));
    checkRegularly();
  };

  const checkForUser = () => check(true);

  return {
    handlers: { UPDATE_CHECK: checkForUser, UPDATE_INSTALL: install },
    start() {
      if (isSetUp) return;
      isSetUp = true;
      // A version that runs from its source code isn't updated automatically.
      if (shell.app.packaged && shell.loadUpdates) void setUp(shell.loadUpdates);
    },
    check: checkForUser,
    install,
  };
}
