import type { ChannelArguments, PushKey } from '../../shared/dolvaApi';
import { isAgreed, Notice, type Question } from '../../shared/lifecycle';
import type { Theme } from '../../shared/records/app';
import type {
  DesktopShell,
  Display,
  MainWindowOptions,
  MenuEntry,
  OpenDialog,
  PageReceiver,
  Rectangle,
  SaveDialog,
  ShellApp,
  ShellDisplays,
  ShellPage,
  ShellWindow,
  WindowState,
} from '../shell';

const FULL_HD: Display = {
  id: 'primary',
  bounds: { x: 0, y: 0, width: 1920, height: 1080 },
  workArea: { x: 0, y: 0, width: 1920, height: 1040 },
  scale: 1,
};

/** Default options for tests that only need a window. */
const PLAIN_WINDOW: MainWindowOptions = {
  bounds: { width: 800, height: 600 },
  minWidth: 0,
  minHeight: 0,
  background: '#000000',
  title: '',
  iconPath: null,
  frame: 'none',
};

export interface Script {
  readonly folders?: Partial<ShellApp['folders']>;
  /** Whether this is the first running instance of the app. False simulates a second start. */
  readonly firstInstance?: boolean;
  readonly standsInDock?: boolean;
  readonly displays?: readonly Display[];
  readonly packaged?: boolean;
}

/** Page without a browser. It records what it receives, and tests can send requests from it. */
export class ScriptedPage implements ShellPage {
  readonly onLoaded = new Notice();
  readonly onDestroyed = new Notice();
  readonly onCrashed = new Notice();
  readonly onLeaveRefused = new Notice<[address: string]>();
  readonly onNewWindowRefused = new Notice<[address: string]>();
  readonly pushed: (readonly [key: PushKey, ...args: unknown[]])[] = [];
  loaded: { readonly page: string; readonly query: Readonly<Record<string, string>> } | null = null;
  destroyed = false;
  backlog = 0;

  constructor(
    readonly id: number,
    private readonly shell: ScriptedShell,
  ) {}

  load(page: 'workbench' | 'overlay', query: Readonly<Record<string, string>> = {}): void {
    this.loaded = { page, query };
  }

  push<Key extends PushKey>(key: Key, ...args: ChannelArguments<Key>): void {
    if (!this.destroyed) this.pushed.push([key, ...args]);
  }

  request(channel: string, ...args: unknown[]): Promise<unknown> {
    return this.shell.receiver.request(this, channel, args);
  }

  send(channel: string, ...args: unknown[]): void {
    this.shell.receiver.send(this, channel, args);
  }
}

export class ScriptedWindow implements ShellWindow {
  readonly onReadyToShow = new Notice();
  readonly onFocus = new Notice();
  readonly onClose = new Notice<[Question]>();
  readonly onClosed = new Notice();
  readonly onStateChanged = new Notice<[state: WindowState, before: WindowState]>();
  /** Actions on the window, in chronological order. */
  readonly history: string[] = [];
  state: WindowState = 'normal';
  bounds: Rectangle;
  background: string;

  constructor(
    readonly page: ScriptedPage,
    readonly options: MainWindowOptions,
  ) {
    const { width, height, x = 0, y = 0 } = options.bounds;
    this.bounds = { x, y, width, height };
    this.background = options.background;
  }

  get id(): number {
    return this.page.id;
  }

  get destroyed(): boolean {
    return this.page.destroyed;
  }

  changeState(state: WindowState): void {
    const before = this.state;
    this.state = state;
    if (state !== before) this.onStateChanged.emit(state, before);
  }

  show(): void {
    this.history.push('show');
  }

  focus(): void {
    this.history.push('focus');
    this.onFocus.emit();
  }

  minimize(): void {
    this.changeState('minimized');
  }

  maximize(): void {
    this.changeState('maximized');
  }

  restore(): void {
    this.history.push('restore');
    this.changeState('normal');
  }

  close(): void {
    if (isAgreed(this.onClose)) this.destroy();
  }

  destroy(): void {
    if (this.destroyed) return;
    this.page.destroyed = true;
    this.page.onDestroyed.emit();
    this.onClosed.emit();
  }

  setBounds(bounds: Rectangle): void {
    this.bounds = bounds;
  }

  setBackground(colour: string): void {
    this.background = colour;
  }
}

/**
 * Desktop shell for tests, without any process or browser. It records the calls of the core, and has methods
 * for what the user or the system would do.
 */
export class ScriptedShell implements DesktopShell {
  readonly opened: ScriptedWindow[] = [];
  /** Results of the next file dialogs, in order. When none is left, dialogs are cancelled. */
  readonly openAnswers: (readonly string[])[] = [];
  readonly saveAnswers: (string | null)[] = [];
  readonly dialogsShown: (OpenDialog | SaveDialog)[] = [];
  readonly openedPaths: string[] = [];
  readonly openedAddresses: string[] = [];
  readonly revealedPaths: string[] = [];
  readonly trashed: string[] = [];
  readonly browser = null;
  loadUpdates: DesktopShell['loadUpdates'] = null;
  readonly theme = { source: 'system' as Theme, prefersDark: false, onChanged: new Notice() };
  readonly displays: Omit<ShellDisplays, 'pointer'> & { pointer: ShellDisplays['pointer'] };
  readonly app;
  menu: readonly MenuEntry[] = [];
  quitCount = 0;
  #receiver: PageReceiver | null = null;
  #lastId = 0;

  constructor(script: Script = {}) {
    const all = script.displays ?? [FULL_HD];
    const [primary = FULL_HD] = all;
    this.displays = {
      primary,
      areas: all.map(({ bounds }) => bounds),
      pointer: { x: 960, y: 540 },
      onChanged: new Notice(),
      matching: (area: Rectangle) => all.find(({ bounds }) => contains(bounds, area)) ?? primary,
      pointsOf: (pixels: { readonly x: number; readonly y: number }) => pixels,
    };
    this.app = {
      version: '1.2.3',
      runtimeVersion: 'test',
      packaged: script.packaged ?? false,
      folders: {
        userData: '/user-data',
        home: '/home/ada',
        desktop: '/home/ada/Desktop',
        documents: '/home/ada/Documents',
        downloads: '/home/ada/Downloads',
        resources: '/resources',
        ...script.folders,
      },
      standsInDock: script.standsInDock ?? false,
      ready: Promise.resolve(),
      onSecondStart: new Notice(),
      onActivate: new Notice(),
      onAllWindowsClosed: new Notice(),
      onBeforeQuit: new Notice<[Question]>(),
      setName: () => {},
      setWindowsModelId: () => {},
      setDockIcon: () => {},
      setAboutPanel: () => {},
      takeSingleInstanceLock: async () => script.firstInstance ?? true,
      quit: () => {
        if (isAgreed(this.app.onBeforeQuit)) this.quitCount += 1;
      },
    } satisfies ShellApp;
  }

  readonly windows = {
    processId: 4242,
    createMain: (options: MainWindowOptions = PLAIN_WINDOW): ScriptedWindow => {
      this.#lastId += 1;
      const window = new ScriptedWindow(new ScriptedPage(this.#lastId, this), options);
      this.opened.push(window);
      window.onClosed.once(() => {
        if (this.opened.every(({ destroyed }) => destroyed)) this.app.onAllWindowsClosed.emit();
      });
      return window;
    },
    createOverlay: (bounds: Rectangle): ScriptedWindow =>
      this.windows.createMain({ ...PLAIN_WINDOW, bounds, background: '#00000000' }),
  };

  readonly dialogs = {
    open: async (_window: ShellWindow | null, dialog: OpenDialog) => {
      this.dialogsShown.push(dialog);
      return this.openAnswers.shift() ?? [];
    },
    save: async (_window: ShellWindow | null, dialog: SaveDialog) => {
      this.dialogsShown.push(dialog);
      return this.saveAnswers.shift() ?? null;
    },
  };

  readonly system = {
    openPath: async (path: string) => {
      this.openedPaths.push(path);
      return '';
    },
    openAddress: async (address: string) => void this.openedAddresses.push(address),
    showInFolder: async (path: string) => void this.revealedPaths.push(path),
    moveToTrash: async (paths: readonly string[]) => {
      this.trashed.push(...paths);
      return paths.map(() => null);
    },
  };

  readonly capture = { windows: async () => [] };

  get receiver(): PageReceiver {
    if (!this.#receiver) throw new Error('Nothing receives what pages ask.');
    return this.#receiver;
  }

  receive(receiver: PageReceiver): void {
    this.#receiver = receiver;
  }

  setMenu(menu: readonly MenuEntry[]): void {
    this.menu = menu;
  }

  /** Simulates a change of the system theme. */
  setSystemDark(prefersDark: boolean): void {
    this.theme.prefersDark = prefersDark;
    this.theme.onChanged.emit();
  }
}

function contains(outer: Rectangle, inner: Rectangle): boolean {
  return (
    inner.x >= outer.x &&
    inner.y >= outer.y &&
    inner.x < outer.x + outer.width &&
    inner.y < outer.y + outer.height
  );
}
