import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { Notice } from '../../shared/lifecycle';
import { type ChromiumOptions, ChromiumProcess, type OpenedTarget, type Params } from './ChromiumProcess';

interface WindowsOptions extends ChromiumOptions {
  /** Opens the browser's inspection port, for tests and for looking into the pages. */
  readonly inspect: boolean;
  /** Whether the windows are dark on a light system. Asked at each start. */
  readonly isDarkByChoice: () => boolean;
}

interface TargetInfo {
  readonly targetId: string;
  readonly type: string;
  readonly url: string;
  /** The page that asked for this one. */
  readonly openerId?: string;
}

interface Size {
  readonly width: number;
  readonly height: number;
}

/**
 * The browser paints new windows light, and has no hidden ones: until the page has its own colour, a window is
 * too narrow to be seen.
 */
export const SLIVER: Size = { width: 1, height: 1 };

/** A cold start from a slow disk takes long; a browser that shows nothing by then never will. */
const WINDOW_PATIENCE_MS = 60_000;

/**
 * These two systems count a window as hidden while another covers it. Its timers would then fire once a minute, which
 * breaks the connection to the service.
 */
const AWAKE_WHILE_COVERED = [
  '--disable-backgrounding-occluded-windows',
  '--disable-renderer-backgrounding',
  '--disable-background-timer-throttling',
];

/**
 * The installed browser as the maker of our windows: started with `--app`, it draws them without tabs and
 * address bar. Nothing secret ever stands on its command line.
 */
export class ChromiumBrowser extends ChromiumProcess {
  readonly onTargetGone = new Notice<[targetId: string]>();
  readonly onTargetCrashed = new Notice<[targetId: string]>();
  readonly #waiting = new Map<string, (target: TargetInfo) => void>();
  readonly #options: WindowsOptions;
  #ahead: Promise<OpenedTarget> | null = null;
  #isMadeDark = false;

  constructor(options: WindowsOptions) {
    super(options);
    this.#options = options;
    this.onEvent.on((method, params) => this.#notice(method, params));
    this.onGone.on(() => {
      this.#ahead = null;
    });
  }

  get headless(): boolean {
    return this.#options.headless;
  }

  /** It was told that the system is dark, and its pages would believe it. */
  get isMadeDark(): boolean {
    return this.#isMadeDark;
  }

  /** Starts the browser with a window that nobody has asked for yet. The next one that is asked for is this. */
  openAhead(address: string): void {
    this.#ahead = this.#openNew(address, SLIVER);
    // Whoever asks for a window then hears why there is none.
    this.#ahead.catch(() => {});
  }

  /** Opens a window that begins at this address, which no other window may share. */
  openWindow(address: string, size: Size): Promise<OpenedTarget> {
    const ahead = this.#ahead;
    this.#ahead = null;
    return ahead ?? this.#openNew(address, size);
  }

  async #openNew(address: string, size: Size): Promise<OpenedTarget> {
    const [{ targetId }] = await Promise.all([this.#targetAt(address), this.#ask(address, size)]);
    const { sessionId } = await this.call<{ sessionId: string }>('Target.attachToTarget', {
      targetId,
      flatten: true,
    });
    return { targetId, sessionId };
  }

  async #ask(address: string, size: Size): Promise<void> {
    const appArguments = [`--app=${address}`, `--window-size=${size.width},${size.height}`];
    if (!this.runs) {
      // Draws 3D also where there is no graphics card. Only for our own pages: it isn't safe with foreign ones.
      const drawing = '--enable-unsafe-swiftshader';
      // The first start shows a film with music before anybody has touched the window.
      const sound = '--autoplay-policy=no-user-gesture-required';
      // Where a window grows, the browser's own colour shows until the page is drawn there.
      this.#isMadeDark = this.#options.isDarkByChoice();
      this.start(
        [
          ...appArguments,
          drawing,
          sound,
          ...(process.platform === 'linux' ? [] : AWAKE_WHILE_COVERED),
          ...(this.#isMadeDark ? ['--force-dark-mode'] : []),
          ...(this.#options.inspect ? ['--remote-debugging-port=0'] : []),
        ],
        // On Linux it takes that colour from the desktop's.
        this.#isMadeDark ? { GTK_THEME: 'Adwaita:dark' } : {},
      );
      // Should it fail, the closed pipe tells why.
      this.call('Target.setDiscoverTargets', { discover: true }).catch(() => {});
    } else if (this.#options.headless) {
      // A second start can't join a browser without a display.
      await this.call('Target.createTarget', { url: address, newWindow: true, ...size });
    } else {
      // Two that start at once would both want to be the one that runs.
      await this.call('Browser.getVersion');
      // This one hands its address to the running browser and ends.
      const messenger = spawn(this.#options.program, [...this.arguments, ...appArguments], {
        stdio: 'ignore',
        env: this.environment,
      });
      await once(messenger, 'spawn');
    }
  }

  #targetAt(address: string): Promise<TargetInfo> {
    return new Promise((resolve, reject) => {
      const patience = setTimeout(() => {
        this.#waiting.delete(address);
        reject(new Error('the browser shows no window'));
      }, WINDOW_PATIENCE_MS);
      patience.unref();
      this.#waiting.set(address, (target) => {
        clearTimeout(patience);
        this.#waiting.delete(address);
        resolve(target);
      });
    });
  }

  #notice(method: string, params: Params): void {
    switch (method) {
      case 'Target.targetDestroyed':
        this.onTargetGone.emit(params.targetId as string);
        return;
      case 'Target.targetCrashed':
        this.onTargetCrashed.emit(params.targetId as string);
        return;
      case 'Target.targetCreated':
      case 'Target.targetInfoChanged': {
        const target = params.targetInfo as TargetInfo;
        if (target.type !== 'page') return;
        // Pages get no windows of their own; the window that asked is told so by its session.
        if (target.openerId) this.call('Target.closeTarget', { targetId: target.targetId }).catch(() => {});
        else this.#waiting.get(target.url)?.(target);
      }
    }
  }
}
