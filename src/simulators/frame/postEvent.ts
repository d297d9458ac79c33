import { request } from 'node:http';
import type { Action } from './program';
import { numberOf } from './values';

export interface Listener {
  readonly host: string;
  readonly port: number;
  readonly path: string;
}

/** What a program tells whoever listens: one after the other, since nobody must hear of a deletion before the element. */
export class Events {
  #telling: Promise<void> = Promise.resolve();
  #toLose = 0;

  readonly actions: Readonly<Record<string, Action>> = {
    /** The next ones reach nobody. */
    'lose-events': ({ times }) => {
      this.#toLose = numberOf(times, 1);
    },
  };

  /** Records are sent as JSON. */
  post(listener: Listener, body: object | string): void {
    if (this.#toLose > 0) this.#toLose -= 1;
    else this.#telling = this.#telling.then(() => postEvent(listener, body));
  }
}

/** A listener that is gone or silent misses it, as it would with the real program. */
function postEvent({ host, port, path }: Listener, body: object | string): Promise<void> {
  return new Promise((resolve) => {
    const headers = { 'Content-Type': 'application/json' };
    const sent = request({ host, port, method: 'POST', path, headers, agent: false });
    sent.setTimeout(2000, () => sent.destroy());
    sent.on('close', resolve);
    sent.on('error', () => {});
    sent.on('response', (response) => response.resume());
    sent.end(typeof body === 'string' ? body : JSON.stringify(body));
  });
}
