import { spawn } from 'node:child_process';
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
}

export interface OpenedTarget {
  readonly targetId: string;
  readonly sessionId: string;
}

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
  readonly onGone = new Notice();
  readonly #waiting = new Map<string, (target: TargetInfo) => void>();
  readonly #ours = new Set<string>();
  #pipe: DevtoolsPipe | null = null;

  constructor(private readonly options: ChromiumOptions) {}

  /** Opens a window that begins at this address, which no other window may share. */
  async openWindow(
    address: string,
    size: { readonly width: number; readonly height: number },
  ): Promise<OpenedTarget> {
    const found = new Promise<TargetInfo>((resolve) => this.#waiting.set(address, resolve));
    const appArguments = [`--app=${address}`, `--window-size=${size.width},${size.height}`];
    if (!this.#pipe || this.#pipe.closed) {
      this.#start(appArguments);
    } else if (this.options.headless) {
      // A second start can't join a browser without a display.
      await this.call('Target.createTarget', { url: address, newWindow: true, ...size });
    } else {
      // It hands its address to the running browser and ends.
      spawn(this.options.program, [...this.#arguments(), ...appArguments], { stdio: 'ignore' }).on(
        'error',
        () => {},
      );
    }
    const { targetId } = await found;
    const { sessionId } = await this.call<{ sessionId: string }>('Target.attachToTarget', {
      targetId,
      flatten: true,
    });
    return { targetId, sessionId };
  }

  call<Result>(
    method: string,
    params: Readonly<Record<string, unknown>> = {},
    sessionId?: string,
  ): Promise<Result> {
    if (!this.#pipe) return Promise.reject(new Error(`${method}: no browser runs`));
    return this.#pipe.call<Result>(method, params, sessionId);
  }

  followSession(
    sessionId: string,
    listener: (method: string, params: Readonly<Record<string, unknown>>) => void,
  ): void {
    this.#pipe?.onEvent.on((method, params, from) => {
      if (from === sessionId) listener(method, params);
    });
  }

  /** Ends the browser with all its processes. */
  async close(): Promise<void> {
    const pipe = this.#pipe;
    if (!pipe || pipe.closed) return;
    const ended = new Promise<void>((resolve) => pipe.process.once('exit', () => resolve()));
    pipe.call('Browser.close').catch(() => {});
    const patience = setTimeout(() => pipe.process.kill('SIGKILL'), 3000);
    await ended;
    clearTimeout(patience);
  }

  #start(appArguments: readonly string[]): void {
    const pipe = new DevtoolsPipe(this.options.program, [...this.#arguments(), ...appArguments], process.env);
    this.#pipe = pipe;
    pipe.onClosed.once(() => this.onGone.emit());
    pipe.onEvent.on((method, params) => {
      if (method === 'Target.targetDestroyed') {
        this.#ours.delete(params.targetId as string);
        this.onTargetGone.emit(params.targetId as string);
      } else if (method === 'Target.targetCreated' || method === 'Target.targetInfoChanged') {
        this.#see(params.targetInfo as TargetInfo);
      }
    });
    pipe.call('Target.setDiscoverTargets', { discover: true }).catch((error: unknown) => {
      console.error('[shell] the browser did not start:', error);
    });
  }

  #see(target: TargetInfo): void {
    if (target.type !== 'page' || this.#ours.has(target.targetId)) return;
    const claim = this.#waiting.get(target.url);
    if (!claim) return;
    this.#waiting.delete(target.url);
    this.#ours.add(target.targetId);
    claim(target);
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
