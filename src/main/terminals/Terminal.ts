import { randomUUID } from 'node:crypto';
import { closeSync, constants, openSync } from 'node:fs';
import type { IPty } from '@lydell/node-pty';
import type { ShellPage } from '../../shell/shell';
import { signal } from '../os/processTree';
import { waitForPage } from '../waitForPage';

const FLUSH_DELAY_MS = 16;
const FLUSH_LENGTH = 65_536;

/** A running shell. Its output is sent in batches to the page that opened it. */
export class Terminal {
  readonly id = randomUUID();
  /** Path of the terminal device that the shell uses. Undefined on Windows. */
  readonly device: string | undefined;
  #text = '';
  #timer: NodeJS.Timeout | undefined;

  constructor(
    readonly pty: IPty,
    readonly page: ShellPage,
    onExit: () => void,
  ) {
    // This property is missing from the types of the package.
    this.device = (pty as IPty & { readonly ptsName?: string }).ptsName;
    const releaseDevice = this.#holdDevice();
    pty.onData((text) => this.#take(text));
    pty.onExit(({ exitCode }) => {
      releaseDevice();
      this.#flush();
      onExit();
      page.push('PTY_EXIT', this.id, exitCode);
    });
  }

  /**
   * Keeps the device open until the shell has exited. Otherwise, the system may discard its last output
   * before it is read.
   */
  #holdDevice(): () => void {
    if (!this.device) return () => {};
    try {
      const file = openSync(this.device, constants.O_RDWR | constants.O_NOCTTY);
      return () => closeSync(file);
    } catch (error) {
      console.warn('[terminal] the last output of a shell may be lost:', error);
      return () => {};
    }
  }

  #take(text: string): void {
    this.#text += text;
    if (this.#text.length >= FLUSH_LENGTH) this.#flush();
    else this.#timer ??= setTimeout(() => this.#flush(), FLUSH_DELAY_MS);
  }

  #flush(): void {
    clearTimeout(this.#timer);
    this.#timer = undefined;
    if (this.#text === '') return;
    this.page.push('PTY_DATA', this.id, this.#text);
    this.#text = '';
    // After the shell has exited, its remaining output can be read only for a moment, so there is no more
    // waiting.
    const caughtUp = waitForPage(this.page, () => !signal(this.pty.pid, 0));
    if (!caughtUp) return;
    this.pty.pause();
    void caughtUp.then(() => this.pty.resume());
  }
}
