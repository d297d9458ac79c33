import { existsSync } from 'node:fs';
import { join } from 'node:path';
import { Notice, type Question } from '../shared/lifecycle';
import {
  type ClosingRequest,
  isTheme,
  type MenuCommand,
  type Theme,
  type WorkOfApp,
} from '../shared/records/app';
import type { DesktopShell, MainWindowOptions, Rectangle, ShellPage, ShellWindow } from '../shell/shell';
import { isMailAddress, isWebAddress } from './browser/rules';
import type { HandlersOf } from './handlers/handler';
import type { SettingsStore } from './settings';

export interface MainWindows {
  readonly handlers: HandlersOf<'windows'>;
  readonly onOpened: Notice<[ShellWindow]>;
  /** Returns the open main windows, in the order in which they were opened. */
  mainWindows(): readonly ShellWindow[];
  /** Returns the window that was focused last, or else the one opened last. */
  currentMainWindow(): ShellWindow | null;
  /** Returns the main window that shows this page, or else the current window. */
  windowOfSender(page: ShellPage): ShellWindow | null;
  createMainWindow(options?: { readonly intro?: boolean }): ShellWindow;
  applyTheme(theme: Theme): void;
  forwardMenuCommand(command: MenuCommand): void;
  /** Lets all windows close from now on without asking the user. */
  closeUnasked(): void;
}

export interface WindowFacts {
  readonly shell: DesktopShell;
  readonly settings: SettingsStore;
  readonly platform: NodeJS.Platform;
  /** Keeps a window open until its agent runs have stopped. */
  readonly registerRunWindow: (window: ShellWindow) => void;
  /** Returns the work that would end with the app. */
  readonly workOfApp: () => WorkOfApp;
  readonly destroyOverlayWindow: () => void;
}

/** Question to the user of a window whether it may be closed. */
interface Asked {
  /** Whether the user wants to quit the app. */
  readonly quits: boolean;
  /** "sent": the page hasn't responded yet. "shown": the page responds, and the user hasn't decided. */
  readonly status: 'sent' | 'shown' | 'agreed';
  readonly sentAt: number;
}

/** Time in ms after which a page that doesn't respond to the question is no longer asked. */
const RESPONSE_MS = 2000;

const DEFAULT_SIZE = { width: 1360, height: 860 };
const MINIMUM_SIZE = { minWidth: 1100, minHeight: 720 };
const CASCADE = 28;
const BACKGROUND = { light: '#EDEEF2', dark: '#121216' };

const NO_WORK: WorkOfApp = { backgroundJobs: [], downloads: [] };
const hasWork = ({ backgroundJobs, downloads }: WorkOfApp) => backgroundJobs.length + downloads.length > 0;

export function createMainWindows(facts: WindowFacts): MainWindows {
  const { shell, settings, platform } = facts;
  const open = new Set<ShellWindow>();
  /** Windows whose page can ask the user before they close, and whether it may have a reason to ask. */
  const askable = new Map<ShellWindow, boolean>();
  /** Windows whose user was asked and has not cancelled. */
  const asked = new Map<ShellWindow, Asked>();
  let isAsking = true;
  const onOpened = new Notice<[ShellWindow]>();
  let current: ShellWindow | null = null;
  let followsSystemTheme = false;
  let iconPath: string | null | undefined;

  const mainWindows = () => [...open].filter((window) => !window.destroyed);
  const currentMainWindow = () => {
    if (current && !current.destroyed) return current;
    return mainWindows().at(-1) ?? null;
  };

  const backgroundOf = (theme: Theme): string => {
    const isDark = theme === 'dark' || (theme === 'system' && shell.theme.prefersDark);
    return isDark ? BACKGROUND.dark : BACKGROUND.light;
  };
  const paint = (theme: Theme) => {
    for (const window of mainWindows()) window.setBackground(backgroundOf(theme));
  };

  const watchSystemTheme = () => {
    if (followsSystemTheme) return;
    followsSystemTheme = true;
    shell.theme.onChanged.on(() => {
      if (shell.theme.source === 'system') paint('system');
    });
  };

  /**
   * Returns a position on the screen of the current window: one step down and to the right of that window if
   * it fits there.
   */
  const cascadePosition = (): MainWindowOptions['bounds'] => {
    const before = currentMainWindow();
    if (!before) return DEFAULT_SIZE;
    const { x, y, width, height } = before.bounds;
    const area = shell.displays.matching(before.bounds).workArea;
    if (before.state !== 'normal') return middleOf(area);
    const fits = x + CASCADE + width <= area.x + area.width && y + CASCADE + height <= area.y + area.height;
    const corner = fits ? { x, y } : area;
    return { x: corner.x + CASCADE, y: corner.y + CASCADE, width, height };
  };

  const windowIcon = (): string | null => {
    if (iconPath !== undefined) return iconPath;
    iconPath = null;
    if (platform === 'darwin') return iconPath;
    const path = join(shell.app.folders.resources, platform === 'win32' ? 'icon.ico' : 'icon.png');
    if (existsSync(path)) iconPath = path;
    else console.warn('[icon] failed to load app icon from', path);
    return iconPath;
  };

  const createMainWindow: MainWindows['createMainWindow'] = ({ intro = true } = {}) => {
    watchSystemTheme();
    const stored = settings.getSetting('ui.theme');
    const theme = isTheme(stored) ? stored : 'system';
    shell.theme.source = theme;
    const window = shell.windows.createMain({
      bounds: cascadePosition(),
      ...MINIMUM_SIZE,
      background: backgroundOf(theme),
      title: 'Dolva',
      iconPath: windowIcon(),
      frame: platform === 'darwin' ? { inset: { x: 16, y: 16 } } : 'none',
    });
    open.add(window);
    current = window;
    // The user is asked first. If the user cancels, the runs of the window continue.
    follow(window);
    facts.registerRunWindow(window);
    onOpened.emit(window);
    const introDue = intro && settings.getSetting('onboarding.completed') !== true;
    window.page.load('workbench', introDue ? {} : { intro: '0' });
    return window;
  };

  const askPage = (window: ShellWindow, question: Question, request: ClosingRequest) => {
    question.refuse();
    asked.set(window, { quits: request.quits, status: 'sent', sentAt: Date.now() });
    window.page.push('WIN_CLOSE_HELD', request);
  };

  /** Whether the page can ask the user, who hasn't agreed yet, and hasn't stopped responding. */
  const canAsk = (window: ShellWindow) => {
    const question = asked.get(window);
    if (!askable.has(window) || question?.status === 'agreed') return false;
    return question?.status !== 'sent' || Date.now() - question.sentAt < RESPONSE_MS;
  };

  const askBeforeClosing = (window: ShellWindow, question: Question) => {
    if (!isAsking || question.refused || !canAsk(window)) return;
    const endsApp = !shell.app.standsInDock && mainWindows().every((other) => other === window);
    const work = endsApp ? facts.workOfApp() : NO_WORK;
    if (askable.get(window) || hasWork(work)) askPage(window, question, { quits: false, ...work });
  };

  /** Asks in one window after the other. The work of the app is only mentioned in the first. */
  shell.app.onBeforeQuit.on((question) => {
    if (!isAsking || question.refused) return;
    const hasAgreed = [...asked.values()].some(({ quits, status }) => quits && status === 'agreed');
    const work = hasAgreed ? NO_WORK : facts.workOfApp();
    const front = currentMainWindow();
    const next =
      mainWindows().find((window) => askable.get(window) && canAsk(window)) ??
      (hasWork(work) && front && canAsk(front) ? front : null);
    if (!next) return;
    if (next !== front) next.focus();
    askPage(next, question, { quits: true, ...work });
  });

  const takeAnswer = (window: ShellWindow, closes: boolean) => {
    const question = asked.get(window);
    if (!question) return;
    const { quits } = question;
    if (closes) {
      asked.set(window, { ...question, status: 'agreed' });
      if (quits) shell.app.quit();
      else window.close();
      return;
    }
    // Windows in which the user has already agreed to quit stay open as well, and ask again the next time.
    for (const [other, { quits: isQuit }] of asked) {
      if (other === window || (quits && isQuit)) asked.delete(other);
    }
  };

  const follow = (window: ShellWindow) => {
    const { page } = window;
    window.onClose.on((question) => askBeforeClosing(window, question));
    const forget = () => {
      askable.delete(window);
      asked.delete(window);
    };
    page.onLoaded.on(forget);
    window.onReadyToShow.on(() => window.show());
    window.onFocus.on(() => {
      current = window;
    });
    window.onClosed.on(() => {
      open.delete(window);
      forget();
      if (current === window) current = null;
      if (open.size === 0) facts.destroyOverlayWindow();
    });
    window.onStateChanged.on((state, before) => {
      if (state === 'maximized' || before === 'maximized') {
        page.push('WIN_MAXIMIZED_CHANGED', state === 'maximized');
      }
      if (state === 'fullscreen' || before === 'fullscreen') {
        page.push('WIN_FULLSCREEN_CHANGED', state === 'fullscreen');
      }
    });
    page.onLeaveRefused.on((address) => {
      if (isWebAddress(address)) page.push('BROWSER_OPEN_TAB', address);
    });
    page.onNewWindowRefused.on((address) => {
      if (isWebAddress(address)) page.push('BROWSER_OPEN_TAB', address);
      else if (isMailAddress(address)) {
        shell.system.openAddress(address).catch((error: unknown) => {
          console.warn('[window] the mail program could not be opened:', error);
        });
      }
    });
  };

  const applyTheme = (theme: Theme) => {
    shell.theme.source = theme;
    paint(theme);
  };

  return {
    handlers: {
      WIN_MINIMIZE: ({ window }) => window.minimize(),
      WIN_MAXIMIZE: ({ window }) => (window.state === 'maximized' ? window.restore() : window.maximize()),
      WIN_CLOSE: ({ window }) => window.close(),
      WIN_HOLD: ({ window }, hasUnfinishedWork) => {
        if (hasUnfinishedWork === null) askable.delete(window);
        else askable.set(window, hasUnfinishedWork === true);
        const question = asked.get(window);
        if (question?.status === 'sent') asked.set(window, { ...question, status: 'shown' });
      },
      WIN_CLOSE_ANSWER: ({ window }, closes) => takeAnswer(window, closes === true),
      WIN_IS_MAXIMIZED: ({ window }) => window.state === 'maximized',
      WIN_IS_FULLSCREEN: ({ window }) => window.state === 'fullscreen',
      WIN_TELL_OTHERS: ({ window }, news) => {
        for (const other of mainWindows()) if (other !== window) other.page.push('WIN_NEWS', news);
      },
      WIN_SET_THEME: (_caller, theme) => {
        if (isTheme(theme)) applyTheme(theme);
      },
    },
    onOpened,
    mainWindows,
    currentMainWindow,
    windowOfSender: (page) => mainWindows().find((window) => window.page === page) ?? currentMainWindow(),
    createMainWindow,
    applyTheme,
    closeUnasked() {
      isAsking = false;
    },
    forwardMenuCommand(command) {
      const window = currentMainWindow();
      if (window) {
        window.page.push('APP_MENU_COMMAND', command);
        return;
      }
      const { page } = createMainWindow({ intro: false });
      page.onLoaded.once(() => page.push('APP_MENU_COMMAND', command));
    },
  };
}

function middleOf({ x, y, width, height }: Rectangle): Rectangle {
  const size = {
    width: Math.min(width, DEFAULT_SIZE.width),
    height: Math.min(height, DEFAULT_SIZE.height),
  };
  return {
    x: x + Math.round((width - size.width) / 2),
    y: y + Math.round((height - size.height) / 2),
    ...size,
  };
}
