import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { Notice } from '../../shared/lifecycle';
import { DevtoolsPipe } from './DevtoolsPipe';

export interface ChromiumOptions {
  readonly program: string;
  readonly profileFolder: string;
  /** Without a display, windows exist all the same; tests drive them like any other. */
  readonly headless: boolean;
  /** Opens the browser's inspection port, for tests and for looking into the pages. */
  readonly inspect: boolean;
}

interface TargetInfo {
  readonly targetId: string;
  readonly type: string;
  readonly url: string;
  /** The page that asked for this one. */
  readonly openerId?: string;
}

type Params = Readonly<Record<string, unknown>>;
type SessionListener = (method: string, params: Params) => void;

export interface OpenedTarget {
  readonly targetId: string;
  readonly sessionId: string;
}

/** A cold start from a slow disk takes long; a browser that shows nothing by then never will. */
const WINDOW_PATIENCE_MS = 60_000;

const QUIET = [
  '--no-first-run',
  '--no-default-browser-check',
  '--disable-background-networking',
  '--disable-component-update',
  '--disable-sync',
  '--disable-default-apps',
  '--disable-domain-reliability',
  '--disable-client-side-phishing-detection',
  '--disable-features=Translate,MediaRouter,OptimizationHints,AutofillServerCommunication',
  '--password-store=basic',
  '--use-mock-keychain',
  '--hide-crash-restore-bubble',
];

/**
 * The installed browser as the maker of our windows: started with `--app`, it draws them without tabs and
 * address bar. It is told everything over its pipe, and nothing secret ever stands on its command line.
 */
export class ChromiumBrowser {
  readonly onTargetGone = new Notice<[targetId: string]>();
  readonly onTargetCrashed = new Notice<[targetId: string]>();
  readonly onGone = new Notice<[reason: string]>();
  readonly #waiting = new Map<string, (target: TargetInfo) => void>();
  readonly #sessions = new Map<string, SessionListener>();
  #pipe: DevtoolsPipe | null = null;

  constructor(private readonly options: ChromiumOptions) {}

  get processId(): number | null {
    return this.#pipe?.process.pid ?? null;
  }

  /** Opens a window that begins at this address, which no other window may share. */
  async openWindow(
    address: string,
    size: { readonly width: number; readonly height: number },
  ): Promise<OpenedTarget> {
    const [{ targetId }] = await Promise.all([this.#targetAt(address), this.#ask(address, size)]);
    const { sessionId } = await this.call<{ sessionId: string }>('Target.attachToTarget', {
      targetId,
      flatten: true,
    });
    return { targetId, sessionId };
  }

  call<Result>(method: string, params: Params = {}, sessionId?: string): Promise<Result> {
    if (!this.#pipe) return Promise.reject(new Error(`${method}: no browser runs`));
    return this.#pipe.call<Result>(method, params, sessionId);
  }

  /** Until the window of the session goes. */
  followSession(sessionId: string, listener: SessionListener): void {
    this.#sessions.set(sessionId, listener);
  }

  /** Ends the browser with all its processes. */
  async close(): Promise<void> {
    const pipe = this.#pipe;
    if (!pipe || pipe.process.exitCode !== null || pipe.process.signalCode !== null) return;
    const ended = new Promise<void>((resolve) => pipe.process.once('exit', () => resolve()));
    pipe.call('Browser.close').catch(() => {});
    const patience = setTimeout(() => pipe.process.kill('SIGKILL'), 3000);
    await ended;
    clearTimeout(patience);
  }

  async #ask(address: string, size: { readonly width: number; readonly height: number }): Promise<void> {
    const appArguments = [`--app=${address}`, `--window-size=${size.width},${size.height}`];
    if (!this.#pipe || this.#pipe.closed) {
      this.#start(appArguments);
    } else if (this.options.headless) {
      // A second start can't join a browser without a display.
      await this.call('Target.createTarget', { url: address, newWindow: true, ...size });
    } else {
      // Two that start at once would both want to be the one that runs.
      await this.call('Browser.getVersion');
      // This one hands its address to the running browser and ends.
      const messenger = spawn(this.options.program, [...this.#arguments(), ...appArguments], {
        stdio: 'ignore',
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

  #start(appArguments: readonly string[]): void {
    const pipe = new DevtoolsPipe(this.options.program, [...this.#arguments(), ...appArguments], process.env);
    this.#pipe = pipe;
    pipe.onClosed.once((reason) => this.onGone.emit(reason));
    pipe.onEvent.on((method, params, sessionId) => {
      if (sessionId === undefined) this.#notice(method, params);
      else this.#sessions.get(sessionId)?.(method, params);
    });
    // Should it fail, the closed pipe tells why.
    pipe.call('Target.setDiscoverTargets', { discover: true }).catch(() => {});
  }

  #notice(method: string, params: Params): void {
    switch (method) {
      case 'Target.targetDestroyed':
        this.onTargetGone.emit(params.targetId as string);
        return;
      case 'Target.targetCrashed':
        this.onTargetCrashed.emit(params.targetId as string);
        return;
      case 'Target.detachedFromTarget':
        this.#sessions.delete(params.sessionId as string);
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

  #arguments(): readonly string[] {
    const { profileFolder, headless, inspect } = this.options;
    return [
      ...QUIET,
      `--user-data-dir=${profileFolder}`,
      ...(headless ? ['--headless', '--hide-scrollbars=false'] : []),
      ...(inspect ? ['--remote-debugging-port=0'] : []),
      // Chromium won't start as root without giving up its sandbox; nobody else should. The second flag
      // keeps its warning about the first out of the window.
      ...(process.getuid?.() === 0 ? ['--no-sandbox', '--test-type'] : []),
    ];
  }
}
