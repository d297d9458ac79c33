import { spawnSync } from 'node:child_process';
import { Notice } from '../../shared/lifecycle';
import { DevtoolsPipe } from './DevtoolsPipe';
import type { Command, Params, ProtocolEvent, Result } from './protocol';

type SessionListener = (event: ProtocolEvent) => void;

export interface OpenedTarget {
  readonly targetId: string;
  readonly sessionId: string;
}

export interface ChromiumOptions {
  readonly program: string;
  readonly profileFolder: string;
  /** Whether to run without a display. Windows then exist but are invisible, which tests use. */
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
  '--disable-features=Translate,MediaRouter,OptimizationHints,AutofillServerCommunication,NetworkTimeServiceQuerying',
  // The browser looks for updates of its parts and for signed-in accounts despite all switches, so these
  // addresses lead to a port where nothing responds.
  '--component-updater=url-source=http://127.0.0.1:1/',
  '--gaia-url=http://127.0.0.1:1/',
  '--password-store=basic',
  '--use-mock-keychain',
  '--hide-crash-restore-bubble',
];

/**
 * If an administrator starts the browser, it restarts itself with fewer rights, and the new process isn't
 * connected to our pipe. The first option prevents this. The second one prints the reason when the browser
 * can't start.
 */
const ON_WINDOWS = ['--do-not-de-elevate', '--enable-logging=stderr'];

/**
 * Runs the installed browser as a child process. The app controls it through a pipe, without any open port.
 */
export class ChromiumProcess {
  /** Emitted for events of the browser itself. Events of a session go to its listener in `followSession`. */
  readonly onEvent = new Notice<[ProtocolEvent]>();
  readonly onGone = new Notice<[reason: string]>();
  readonly #sessions = new Map<string, SessionListener>();
  readonly #options: ChromiumOptions;
  /** Environment variables for all processes of this browser. */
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

  /** Arguments for every process that uses this profile. */
  get arguments(): readonly string[] {
    const { profileFolder, headless } = this.#options;
    return [
      ...QUIET,
      ...(process.platform === 'win32' ? ON_WINDOWS : []),
      `--user-data-dir=${profileFolder}`,
      ...(headless ? ['--headless'] : []),
      // As root, Chromium only starts without its sandbox. `--test-type` hides the warning about this in the
      // window.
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
    pipe.onEvent.on((event, sessionId) => {
      if (sessionId === undefined) this.onEvent.emit(event);
      else this.#sessions.get(sessionId)?.(event);
      if (event.method === 'Target.detachedFromTarget') this.#sessions.delete(event.params.sessionId);
    });
  }

  /** Sends a command to the browser itself. */
  send<Name extends Command>(method: Name, ...params: Params<Name>): Promise<Result<Name>> {
    return this.sendTo(undefined, method, ...params);
  }

  /** Sends a command to the page or frame of a session. */
  sendTo<Name extends Command>(
    sessionId: string | undefined,
    method: Name,
    ...params: Params<Name>
  ): Promise<Result<Name>> {
    if (!this.#pipe) return Promise.reject(new Error(`${method}: no browser runs`));
    return this.#pipe.send(sessionId, method, ...params);
  }

  /** Opens a session for a page that exists already. */
  async attachTo(targetId: string): Promise<OpenedTarget> {
    const { sessionId } = await this.send('Target.attachToTarget', { targetId, flatten: true });
    return { targetId, sessionId };
  }

  /** Sends the events of a session to the listener, until the target of the session is closed. */
  followSession(sessionId: string, listener: SessionListener): void {
    this.#sessions.set(sessionId, listener);
  }

  /** Quits the browser with all its processes. */
  async close(): Promise<void> {
    const pipe = this.#pipe;
    if (!pipe || pipe.process.exitCode !== null || pipe.process.signalCode !== null) return;
    const ended = new Promise<void>((resolve) => pipe.process.once('exit', () => resolve()));
    this.send('Browser.close').catch(() => {});
    const patience = setTimeout(() => pipe.process.kill('SIGKILL'), 3000);
    await ended;
    clearTimeout(patience);
  }
}

/**
 * On Linux, the browser decodes paths with the encoding of the locale. If this isn't UTF-8, or the locale
 * isn't installed, an umlaut in the path of the home folder makes the browser's processes crash repeatedly.
 */
function localeForPaths(): NodeJS.ProcessEnv {
  if (process.platform !== 'linux') return {};
  const { stdout } = spawnSync('locale', ['charmap'], { encoding: 'utf8', timeout: 1000 });
  return stdout?.trim() === 'UTF-8' ? {} : { LC_ALL: 'C.UTF-8' };
}
