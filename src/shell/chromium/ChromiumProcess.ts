import { spawnSync } from 'node:child_process';
import { Notice } from '../../shared/lifecycle';
import { DevtoolsPipe } from './DevtoolsPipe';

export type Params = Readonly<Record<string, unknown>>;
type SessionListener = (method: string, params: Params) => void;

export interface OpenedTarget {
  readonly targetId: string;
  readonly sessionId: string;
}

export interface ChromiumOptions {
  readonly program: string;
  readonly profileFolder: string;
  /** Without a display, windows exist all the same; tests drive them like any other. */
  readonly headless: boolean;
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
 * Started by an administrator, the browser would otherwise start itself again without those rights, and the new process
 * hasn't our pipe. Nor would it print why it can't start.
 */
const ON_WINDOWS = ['--do-not-de-elevate', '--enable-logging=stderr'];

/** The installed browser as a program of ours: it is told everything over its pipe, and has no port. */
export class ChromiumProcess {
  /** Of the browser itself; what a session tells goes to whoever follows it. */
  readonly onEvent = new Notice<[method: string, params: Params]>();
  readonly onGone = new Notice<[reason: string]>();
  readonly #sessions = new Map<string, SessionListener>();
  readonly #options: ChromiumOptions;
  /** What every process of this browser is started with. */
  readonly environment: NodeJS.ProcessEnv = { ...process.env, ...localeForPaths() };
  #pipe: DevtoolsPipe | null = null;

  constructor(options: ChromiumOptions) {
    this.#options = options;
  }

  get runs(): boolean {
    return this.#pipe !== null && !this.#pipe.closed;
  }

  get processId(): number | null {
    return this.#pipe?.process.pid ?? null;
  }

  /** Those that every start with this profile needs. */
  get arguments(): readonly string[] {
    const { profileFolder, headless } = this.#options;
    return [
      ...QUIET,
      ...(process.platform === 'win32' ? ON_WINDOWS : []),
      `--user-data-dir=${profileFolder}`,
      ...(headless ? ['--headless'] : []),
      // Chromium won't start as root without giving up its sandbox; nobody else should. The second flag
      // keeps its warning about the first out of the window.
      ...(process.getuid?.() === 0 ? ['--no-sandbox', '--test-type'] : []),
    ];
  }

  start(more: readonly string[], env: NodeJS.ProcessEnv = {}): void {
    const { program } = this.#options;
    const pipe = new DevtoolsPipe(program, [...this.arguments, ...more], { ...this.environment, ...env });
    this.#pipe = pipe;
    pipe.onClosed.once((reason) => {
      this.#sessions.clear();
      this.onGone.emit(reason);
    });
    pipe.onEvent.on((method, params, sessionId) => {
      if (sessionId === undefined) this.onEvent.emit(method, params);
      else this.#sessions.get(sessionId)?.(method, params);
      if (method === 'Target.detachedFromTarget') this.#sessions.delete(params.sessionId as string);
    });
  }

  call<Result>(method: string, params: Params = {}, sessionId?: string): Promise<Result> {
    if (!this.#pipe) return Promise.reject(new Error(`${method}: no browser runs`));
    return this.#pipe.call<Result>(method, params, sessionId);
  }

  /** Until the target of the session goes. */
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
}

/**
 * On Linux the browser reads paths in the encoding of the locale. Where that isn't UTF-8, or the locale isn't installed,
 * an umlaut in the home folder's path makes its processes crash over and over.
 */
function localeForPaths(): NodeJS.ProcessEnv {
  if (process.platform !== 'linux') return {};
  const { stdout } = spawnSync('locale', ['charmap'], { encoding: 'utf8', timeout: 1000 });
  return stdout?.trim() === 'UTF-8' ? {} : { LC_ALL: 'C.UTF-8' };
}
