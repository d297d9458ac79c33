import { connect } from 'node:net';

const CHECK_MS = 1000;

/**
 * Notices within a few seconds that the program on a port has ended. A program that crashes can't report
 * that.
 */
export class PortPresence {
  #port: number | null = null;
  #timer: NodeJS.Timeout | undefined;

  constructor(private readonly onEnd: () => void) {}

  /** Watches another port, or none if it is null. */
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
        // Any other error may come from a program that is only busy.
        if (code === 'ECONNREFUSED' && port === this.#port) this.onEnd();
        goOn();
      });
    }, CHECK_MS).unref();
  }
}
