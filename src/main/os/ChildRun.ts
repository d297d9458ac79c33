import { type ChildProcess, spawn } from 'node:child_process';
import { existsSync } from 'node:fs';
import { Socket } from 'node:net';
import type { Readable } from 'node:stream';
import { setImmediate as turnOfTheLoop, setTimeout as wait } from 'node:timers/promises';
import { errorCodeOf } from '../../node/errorCodeOf';
import { guardGroup, leaveGroup } from './orphanGuard';
import { PrintedText } from './PrintedText';
import { killProcessTree } from './processTree';

export type OutputStream = 'stdout' | 'stderr';

export interface ChildOptions {
  readonly file: string;
  readonly args: readonly string[];
  readonly cwd?: string | undefined;
  readonly env: NodeJS.ProcessEnv;
  /** Text written to standard input, which is then closed. If missing, the child has no standard input. */
  readonly stdin?: string | undefined;
  readonly timeoutMs: number;
  /** Maximum number of characters kept of each stream, half of them from its end. */
  readonly maxBuffer: number;
  /** Time in ms for which the pipes may stay open after the child has ended or was killed. */
  readonly graceMs: number;
  /** Called with all output, beyond `maxBuffer` as well. */
  readonly onData: (stream: OutputStream, text: string) => void;
  readonly onTimeout?: () => void;
}

export interface ChildEnd {
  readonly stdout: PrintedText;
  readonly stderr: PrintedText;
  /** 127 if the program could not be started; `stderr` then ends with the reason. */
  readonly code: number | null;
  readonly signal: NodeJS.Signals | null;
  readonly timedOut: boolean;
  /** Null if the program could not be started. */
  readonly pid: number | null;
}

const MAX_TIMER_MS = 2 ** 31 - 1;
const UNHEARD_PAUSE_MS = 100;

/**
 * Runs a program directly, without a shell. The run always ends, even if a process that outlives its parent
 * keeps the pipes open, or the system refuses to kill the program.
 */
export class ChildRun {
  /** Never rejects. */
  readonly ended: Promise<ChildEnd>;

  readonly #options: ChildOptions;
  readonly #platform: NodeJS.Platform;
  readonly #text: Readonly<Record<OutputStream, PrintedText>>;
  readonly #outputs: Readable[] = [];
  #child: ChildProcess | null = null;
  #exit: Pick<ChildEnd, 'code' | 'signal'> = { code: null, signal: null };
  #timedOut = false;
  #isDraining = false;
  #limit: NodeJS.Timeout | undefined;
  #grace: NodeJS.Timeout | undefined;
  /** Null after the run has ended. */
  #resolve: ((end: ChildEnd) => void) | null = null;

  constructor(options: ChildOptions, platform: NodeJS.Platform) {
    this.#options = options;
    this.#platform = platform;
    const { maxBuffer } = options;
    this.#text = { stdout: new PrintedText(maxBuffer), stderr: new PrintedText(maxBuffer) };
    this.ended = new Promise((resolve) => {
      this.#resolve = resolve;
    });
    try {
      this.#start();
    } catch (error) {
      this.#failToStart(error instanceof Error ? error.message : String(error));
    }
  }

  /**
   * Whether the program could be launched. False only if `spawn` throws; a missing program is reported later.
   */
  get started(): boolean {
    return this.#child !== null;
  }

  /** Kills the child and all processes that it has started. */
  kill(): void {
    if (!this.#resolve || !this.#child) return;
    killProcessTree(this.#child, this.#platform);
    this.#limitPipes();
  }

  #start(): void {
    const { file, args, cwd, env, stdin, timeoutMs } = this.#options;
    const child = spawn(file, args, {
      cwd,
      env,
      stdio: [stdin === undefined ? 'ignore' : 'pipe', 'pipe', 'pipe'],
      // The child leads a process group of its own, so that the whole group can be killed.
      detached: this.#platform !== 'win32',
      windowsHide: true,
    });
    this.#child = child;
    if (child.pid !== undefined && this.#platform !== 'win32') guardGroup(child.pid);
    this.#limit = setTimeout(() => this.#timeOut(), Math.min(timeoutMs, MAX_TIMER_MS));
    child.once('error', (error) => {
      // The system reports a missing folder as if the program were missing.
      const isFolderGone = errorCodeOf(error) === 'ENOENT' && cwd !== undefined && !existsSync(cwd);
      this.#failToStart(isFolderGone ? `The folder ${cwd} does not exist any more.` : error.message);
    });
    child.once('exit', (code, signal) => {
      this.#exit = { code, signal };
      clearTimeout(this.#limit);
      this.#limitPipes();
    });
    child.once('close', () => this.#end());
    this.#read('stdout', child.stdout);
    this.#read('stderr', child.stderr);
    // A child may end without reading its input.
    child.stdin?.on('error', () => {}).end(stdin);
  }

  #read(name: OutputStream, output: Readable | null): void {
    // If no file handles are left, a child that could not be started has no streams either.
    if (!output) return;
    this.#outputs.push(output);
    output.setEncoding('utf8').on('data', (piece: string) => {
      const pause = this.#take(name, piece);
      if (!pause) return;
      output.pause();
      void pause.then(() => output.resume());
    });
  }

  /** Handles a piece of output. Returns a promise if the child has to wait before it prints more. */
  #take(name: OutputStream, piece: string): Promise<unknown> | null {
    // Processes left by the child would end if their output wasn't read. It is read slowly and discarded.
    if (!this.#resolve) return wait(UNHEARD_PAUSE_MS, null, { ref: false });
    this.#text[name].add(piece);
    this.#options.onData(name, piece);
    // Gives other work a turn, because a child may print without end.
    return this.#isDraining ? null : turnOfTheLoop();
  }

  #timeOut(): void {
    this.#timedOut = true;
    this.#options.onTimeout?.();
    this.kill();
  }

  #limitPipes(): void {
    this.#grace ??= setTimeout(() => this.#abandonPipes(), this.#options.graceMs);
  }

  #abandonPipes(): void {
    this.#isDraining = true;
    for (const output of this.#outputs) output.resume();
    // Waits one more turn of the event loop, so that data already in the pipes is read.
    setImmediate(() => {
      this.#end();
      this.#child?.unref();
      for (const output of this.#outputs) if (output instanceof Socket) output.unref();
    });
  }

  #failToStart(reason: string): void {
    this.#text.stderr.add(`${this.#text.stderr.length === 0 ? '' : '\n'}${reason}`);
    this.#exit = { code: 127, signal: null };
    this.#end();
  }

  #end(): void {
    clearTimeout(this.#limit);
    clearTimeout(this.#grace);
    const pid = this.#child?.pid ?? null;
    if (pid !== null && this.#resolve) leaveGroup(pid);
    this.#resolve?.({ ...this.#text, ...this.#exit, timedOut: this.#timedOut, pid });
    this.#resolve = null;
  }
}
