import { type ChildProcess, spawn } from 'node:child_process';
import { existsSync, mkdirSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join, resolve } from 'node:path';
import { setTimeout as wait } from 'node:timers/promises';
import { SLOWDOWN } from '../../scripts/slowdown';
import { storeSignIn } from './storeSignIn';

const isWindows = process.platform === 'win32';
const CORE = resolve(import.meta.dirname, '../..', isWindows ? 'scripts/devCore.mjs' : 'dist/main/index.js');
const PATIENCE_MS = 20_000 * SLOWDOWN;

interface MachineOptions {
  /** Sessions of the user as the app stores them. By default, Ada Byron is signed in at the local service. */
  readonly sessions?: Readonly<Record<string, string>>;
  /** Settings of the app. Without any, the first window starts with the intro film. */
  readonly settings?: Readonly<Record<string, unknown>>;
}

/** A home folder and a user data folder, which are kept between restarts of the app. */
export class Machine {
  readonly folder = mkdtempSync(join(tmpdir(), 'dolva-app-'));
  readonly home = join(this.folder, 'home');
  readonly userData = join(this.folder, 'data');

  readonly #settingsFile = join(this.userData, 'dolva.json');
  readonly #firstSettings: Readonly<Record<string, unknown>>;

  constructor({ sessions, settings = { 'onboarding.completed': true } }: MachineOptions = {}) {
    mkdirSync(this.home);
    mkdirSync(this.userData);
    const storage = sessions ?? storeSignIn(this.userData);
    writeFileSync(this.#settingsFile, JSON.stringify({ settings, storage }));
    this.#firstSettings = settings;
  }

  /** Returns the keys of the settings that the app has added. */
  addedSettings(): string[] {
    const { settings } = JSON.parse(readFileSync(this.#settingsFile, 'utf8'));
    return Object.keys(settings).filter((key) => !Object.hasOwn(this.#firstSettings, key));
  }

  remove(): void {
    rmSync(this.folder, { recursive: true, force: true, maxRetries: 5 });
  }
}

/** Runs the app as `npm start` does, or as a packed build, with a headless browser that can be inspected. */
export class AppProcess {
  readonly #process: ChildProcess;
  #printed = '';

  constructor(
    readonly machine: Machine,
    env: Readonly<Record<string, string>> = {},
  ) {
    rmSync(this.#portFile, { force: true });
    const { DOLVA_PACKED } = { ...process.env, ...env };
    const [program, args] = DOLVA_PACKED ? [resolve(DOLVA_PACKED), []] : [process.execPath, [CORE]];
    this.#process = spawn(program, args, {
      stdio: ['ignore', 'pipe', 'pipe', ...(isWindows ? ['ipc' as const] : [])],
      env: {
        ...process.env,
        UV_THREADPOOL_SIZE: '64',
        HOME: machine.home,
        USERPROFILE: machine.home,
        LOCALAPPDATA: join(machine.home, 'AppData', 'Local'),
        DOLVA_USER_DATA: machine.userData,
        DOLVA_HEADLESS: '1',
        DOLVA_INSPECT: '1',
        ...env,
      },
    });
    for (const stream of [this.#process.stdout, this.#process.stderr]) {
      stream?.on('data', (chunk: Buffer) => {
        this.#printed += chunk.toString();
      });
    }
  }

  get pid(): number {
    return this.#process.pid ?? 0;
  }

  get hasEnded(): boolean {
    return this.exitCode !== null || this.#process.signalCode !== null;
  }

  get exitCode(): number | null {
    return this.#process.exitCode;
  }

  /** All output of the app so far. */
  get printed(): string {
    return this.#printed;
  }

  get #portFile(): string {
    return join(this.machine.userData, 'browser', 'DevToolsActivePort');
  }

  /** Returns the address at which the browser can be inspected, once it is running. */
  async inspectionAddress(): Promise<string> {
    await this.until('the browser runs', () => existsSync(this.#portFile) && this.#inspection.length === 2);
    const [port, path] = this.#inspection;
    return `ws://127.0.0.1:${port}${path}`;
  }

  get #inspection(): readonly string[] {
    return readFileSync(this.#portFile, 'utf8').trim().split('\n');
  }

  /** Waits until the output matches a pattern, and returns the captured groups. */
  async prints(pattern: RegExp): Promise<readonly string[]> {
    await this.until(`the terminal shows ${pattern}`, () => pattern.test(this.#printed));
    return pattern.exec(this.#printed)?.slice(1) ?? [];
  }

  async ends(): Promise<void> {
    await this.until('the app ends', () => this.hasEnded, false);
  }

  async stop(signal: NodeJS.Signals = 'SIGTERM'): Promise<void> {
    if (!this.hasEnded) {
      // Windows has no signals, so `SIGTERM` is sent as a message.
      if (isWindows && signal === 'SIGTERM') this.#process.send(signal);
      else this.#process.kill(signal);
    }
    await this.ends();
  }

  async until(what: string, condition: () => boolean, whileRunning = true): Promise<void> {
    const latest = Date.now() + PATIENCE_MS;
    while (!condition()) {
      if (Date.now() > latest || (whileRunning && this.hasEnded)) {
        throw new Error(`Waited in vain until ${what}. The terminal shows:\n${this.#printed}`);
      }
      await wait(20);
    }
  }
}
