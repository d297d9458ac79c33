import { type ChildProcess, spawn } from 'node:child_process';
import type { Readable, Writable } from 'node:stream';
import { Notice } from '../../shared/lifecycle';
import type { Command, Params, ProtocolEvent, Result } from './protocol';

interface Reply {
  readonly id: number;
  readonly result?: unknown;
  readonly error?: { readonly message: string };
}

type Message = Reply | (ProtocolEvent & { readonly sessionId?: string });

interface Waiting {
  readonly resolve: (result: unknown) => void;
  readonly reject: (error: Error) => void;
  readonly sessionId: string | undefined;
}

const LAST_WORDS = 400;

/**
 * Controls Chromium with its DevTools protocol over a pipe. Without an open port, no other program on this
 * computer can control the windows. The browser exits when the pipe closes, even if this process is killed.
 */
export class DevtoolsPipe {
  readonly onEvent = new Notice<[event: ProtocolEvent, sessionId: string | undefined]>();
  readonly onClosed = new Notice<[reason: string]>();
  readonly process: ChildProcess;
  readonly #input: Writable;
  readonly #waiting = new Map<number, Waiting>();
  #lastId = 0;
  #closed = false;
  #rest: Buffer[] = [];
  /** Last error output of the browser, which contains the reason if it can't start. */
  #lastWords = '';

  constructor(program: string, args: readonly string[], env: NodeJS.ProcessEnv) {
    this.process = spawn(program, [...args, '--remote-debugging-pipe'], {
      env,
      // The browser reads commands from file descriptor 3 and writes responses to 4.
      stdio: ['ignore', 'ignore', 'pipe', 'pipe', 'pipe'],
      // Ctrl+C in a terminal signals the whole process group. The core decides itself when to close the
      // windows.
      detached: process.platform !== 'win32',
    });
    this.#input = this.process.stdio[3] as Writable;
    const output = this.process.stdio[4] as Readable;
    output.on('data', (chunk: Buffer) => this.#read(chunk));
    output.on('close', () => this.#close(this.#lastWords.trim() || 'it gave no reason'));
    // The output must always be read, because a full buffer blocks the browser.
    this.process.stderr?.on('data', (chunk: Buffer) => {
      this.#lastWords = (this.#lastWords + chunk.toString()).slice(-LAST_WORDS);
    });
    // Writing fails if the pipe has just closed. The `close` event handles this.
    this.#input.on('error', () => {});
    this.process.on('error', (error) => this.#close(error.message));
  }

  get closed(): boolean {
    return this.#closed;
  }

  /** Sends a command to the browser or, with a `sessionId`, to one of its pages. */
  send<Name extends Command>(
    sessionId: string | undefined,
    method: Name,
    ...[params]: Params<Name>
  ): Promise<Result<Name>> {
    if (this.#closed) return Promise.reject(new Error(`${method}: the browser has ended`));
    this.#lastId += 1;
    const id = this.#lastId;
    this.#input.write(`${JSON.stringify({ id, method, params, sessionId })}\0`);
    return new Promise((resolve, reject) => {
      this.#waiting.set(id, {
        resolve: resolve as (result: unknown) => void,
        reject: (error) => reject(new Error(`${method}: ${error.message}`)),
        sessionId,
      });
    });
  }

  #read(chunk: Buffer): void {
    let start = 0;
    for (let end = chunk.indexOf(0); end >= 0; end = chunk.indexOf(0, start)) {
      this.#rest.push(chunk.subarray(start, end));
      const message = Buffer.concat(this.#rest).toString('utf8');
      this.#rest = [];
      start = end + 1;
      this.#take(JSON.parse(message) as Message);
    }
    if (start < chunk.length) this.#rest.push(chunk.subarray(start));
  }

  #take(message: Message): void {
    if ('method' in message) {
      if (message.method === 'Target.detachedFromTarget') this.#giveUp(message.params.sessionId);
      this.onEvent.emit(message, message.sessionId);
      return;
    }
    const { id, result, error } = message;
    const waiting = this.#waiting.get(id);
    this.#waiting.delete(id);
    if (error) waiting?.reject(new Error(error.message));
    else waiting?.resolve(result);
  }

  /** Rejects the pending commands of a closed target, which would never get a response. */
  #giveUp(sessionId: string): void {
    for (const [id, waiting] of this.#waiting) {
      if (waiting.sessionId !== sessionId) continue;
      this.#waiting.delete(id);
      waiting.reject(new Error('the page has gone'));
    }
  }

  #close(reason: string): void {
    if (this.#closed) return;
    this.#closed = true;
    for (const waiting of this.#waiting.values()) waiting.reject(new Error('the browser has ended'));
    this.#waiting.clear();
    this.onClosed.emit(reason);
  }
}
