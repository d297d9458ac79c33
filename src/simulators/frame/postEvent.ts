import { request } from 'node:http';
import type { Action } from './program';
import { numberOf } from './values';

export interface Listener {
  readonly host: string;
  readonly port: number;
  readonly path: string;
}

/**
 * Sends events to the listeners of a program, one at a time: otherwise the deletion of an element could
 * arrive before its creation.
 */
export class Events {
  #queue: Promise<void> = Promise.resolve();
  #eventsToDiscard = 0;

  readonly actions: Readonly<Record<string, Action>> = {
    /** Discards the next events. */
    'lose-events': ({ times }) => {
      this.#eventsToDiscard = numberOf(times, 1);
    },
  };

  /** Sends an event. Objects are serialised as JSON. */
  post(listener: Listener, body: object | string): void {
    if (this.#eventsToDiscard > 0) this.#eventsToDiscard -= 1;
    else this.#queue = this.#queue.then(() => postEvent(listener, body));
  }
}

/**
 * Sends an event to a listener. If the listener has ended or doesn't respond, it misses the event, as with
 * the real program.
 */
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
