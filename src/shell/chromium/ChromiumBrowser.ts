import { spawn } from 'node:child_process';
import { once } from 'node:events';
import type { Protocol } from 'devtools-protocol';
import { Notice } from '../../shared/lifecycle';
import { type ChromiumOptions, ChromiumProcess, type OpenedTarget } from './ChromiumProcess';
import type { ProtocolEvent } from './protocol';

interface WindowsOptions extends ChromiumOptions {
  /** Whether to open a debugging port, for tests and for inspecting the pages. */
  readonly inspect: boolean;
  /**
   * Returns whether the windows are dark although the system uses a light theme. Called at each start of the
   * browser.
   */
  readonly isDarkByChoice: () => boolean;
}

interface Size {
  readonly width: number;
  readonly height: number;
}

/**
 * Initial size of a window. The browser can't create hidden windows and paints new ones white, so a window
 * stays almost invisible until the page has its own background.
 */
export const SLIVER: Size = { width: 1, height: 1 };

/** Time in ms after which opening a window fails. A cold start from a slow disk may take almost as long. */
const WINDOW_TIMEOUT_MS = 60_000;

/**
 * macOS and Windows treat a covered window as hidden. Its timers would then run only once a minute, which
 * breaks the connection to the service.
 */
const AWAKE_WHILE_COVERED = [
  '--disable-backgrounding-occluded-windows',
  '--disable-renderer-backgrounding',
  '--disable-background-timer-throttling',
];

/**
 * Runs the installed browser to create the app's windows. The option `--app` opens them without tabs and
 * address bar. The command line never contains secrets, because other programs can read it.
 */
export class ChromiumBrowser extends ChromiumProcess {
  readonly onTargetGone = new Notice<[targetId: string]>();
  readonly onTargetCrashed = new Notice<[targetId: string]>();
  readonly #waiting = new Map<string, (target: Protocol.Target.TargetInfo) => void>();
  readonly #options: WindowsOptions;
  #ahead: Promise<OpenedTarget> | null = null;
  #isMadeDark = false;

  constructor(options: WindowsOptions) {
    super(options);
    this.#options = options;
    this.onEvent.on((event) => this.#notice(event));
    this.onGone.on(() => {
      this.#ahead = null;
    });
  }

  get headless(): boolean {
    return this.#options.headless;
  }

  /**
   * Whether the browser was started in dark mode on a light system. Its pages then also report a dark system.
   */
  get isMadeDark(): boolean {
    return this.#isMadeDark;
  }

  /** Starts the browser with a window in advance. The next call of `openWindow` returns this window. */
  openAhead(address: string): void {
    this.#ahead = this.#openNew(address, SLIVER);
    // The error is reported by the next call of `openWindow`.
    this.#ahead.catch(() => {});
  }

  /**
   * Opens a window with this initial address. The address must be unique, because it identifies the window.
   */
  openWindow(address: string, size: Size): Promise<OpenedTarget> {
    const ahead = this.#ahead;
    this.#ahead = null;
    return ahead ?? this.#openNew(address, size);
  }

  async #openNew(address: string, size: Size): Promise<OpenedTarget> {
    const [{ targetId }] = await Promise.all([this.#targetAt(address), this.#ask(address, size)]);
    return this.attachTo(targetId);
  }

  async #ask(address: string, size: Size): Promise<void> {
    const appArguments = [`--app=${address}`, `--window-size=${size.width},${size.height}`];
    if (!this.runs) {
      // Enables WebGL without a graphics card. This software renderer is only safe for the app's own pages.
      const drawing = '--enable-unsafe-swiftshader';
      // The first start shows a film with music, before any user interaction.
      const sound = '--autoplay-policy=no-user-gesture-required';
      // While a window grows, the browser shows its own background until the page is painted.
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
        // On Linux, the browser takes this background from the GTK theme.
        this.#isMadeDark ? { GTK_THEME: 'Adwaita:dark' } : {},
      );
      // If this fails, the closed pipe reports the reason.
      this.send('Target.setDiscoverTargets', { discover: true }).catch(() => {});
    } else if (this.#options.headless) {
      // Without a display, a second process can't connect to the running browser.
      await this.send('Target.createTarget', { url: address, newWindow: true, ...size });
    } else {
      // Waits until the browser is running. Otherwise the second process could become the main one.
      await this.send('Browser.getVersion');
      // This process passes the address to the running browser and exits.
      const messenger = spawn(this.#options.program, [...this.arguments, ...appArguments], {
        stdio: 'ignore',
        env: this.environment,
      });
      await once(messenger, 'spawn');
    }
  }

  #targetAt(address: string): Promise<Protocol.Target.TargetInfo> {
    return new Promise((resolve, reject) => {
      const patience = setTimeout(() => {
        this.#waiting.delete(address);
        reject(new Error('the browser shows no window'));
      }, WINDOW_TIMEOUT_MS);
      patience.unref();
      this.#waiting.set(address, (target) => {
        clearTimeout(patience);
        this.#waiting.delete(address);
        resolve(target);
      });
    });
  }

  #notice({ method, params }: ProtocolEvent): void {
    switch (method) {
      case 'Target.targetDestroyed':
        this.onTargetGone.emit(params.targetId);
        return;
      case 'Target.targetCrashed':
        this.onTargetCrashed.emit(params.targetId);
        return;
      case 'Target.targetCreated':
      case 'Target.targetInfoChanged': {
        const { targetInfo: target } = params;
        if (target.type !== 'page') return;
        // Pages can't open windows. The session of the opener reports the attempt.
        if (target.openerId) this.send('Target.closeTarget', { targetId: target.targetId }).catch(() => {});
        else this.#waiting.get(target.url)?.(target);
      }
    }
  }
}
