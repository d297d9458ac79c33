import { request } from 'node:http';

export interface Listener {
  readonly host: string;
  readonly port: number;
  readonly path: string;
}

/** A listener that is gone or silent misses it, as it would with the real program. */
export function postEvent({ host, port, path }: Listener, body: object): Promise<void> {
  return new Promise((resolve) => {
    const headers = { 'Content-Type': 'application/json' };
    const sent = request({ host, port, method: 'POST', path, headers, agent: false });
    sent.setTimeout(2000, () => sent.destroy());
    sent.on('close', resolve);
    sent.on('error', () => {});
    sent.on('response', (response) => response.resume());
    sent.end(JSON.stringify(body));
  });
}
