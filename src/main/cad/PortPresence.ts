import { connect } from 'node:net';

const LOOK_MS = 1000;

/** Notices within moments that the program on a port has ended, which can't say so when it crashes. */
export class PortPresence {
  #port: number | null = null;
  #timer: NodeJS.Timeout | undefined;

  constructor(private readonly onGone: () => void) {}

  /** Null while there is none. */
  follow(port: number | null): void {
    if (port === this.#port) return;
    this.#port = port;
    clearTimeout(this.#timer);
    if (port !== null) this.#wait(port);
  }

  #wait(port: number): void {
    this.#timer = setTimeout(() => {
      const connection = connect(port, '127.0.0.1');
      const goOn = () => {
        connection.destroy();
        if (port === this.#port) this.#wait(port);
      };
      connection.on('connect', goOn);
      connection.on('error', ({ code }: NodeJS.ErrnoException) => {
        // Anything else may be a program that has too much to do.
        if (code === 'ECONNREFUSED' && port === this.#port) this.onGone();
        goOn();
      });
    }, LOOK_MS).unref();
  }
}
