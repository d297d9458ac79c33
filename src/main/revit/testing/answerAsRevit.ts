import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import { afterEach } from 'vitest';
import { textOr } from '../../../shared/read';
import type { RevitBridge, RevitHolder } from '../bridge';

const ends: (() => void)[] = [];
afterEach(() => {
  for (const end of ends.splice(0)) end();
});

/** Returns an `inRevit` for which every document is open on the given port. */
export const inRevitAt =
  (port: number): RevitBridge['inRevit'] =>
  (_path, task) =>
    // The cast is safe, because the callers use only the port.
    task({ port } as RevitHolder);

export interface AskedRevit {
  readonly method: string;
  /** Path with its query. */
  readonly address: string;
  readonly token: string | undefined;
  readonly body: unknown;
}

/**
 * Response of the simulated bridge. A text body is sent as it is, any other as JSON. With `stalls`, the
 * response never ends.
 */
export interface RevitAnswer {
  readonly status?: number;
  readonly body: unknown;
  readonly stalls?: boolean;
}

/** Starts a bridge that sends the responses a test chooses, until the test ends. */
export async function answerAsRevit(answer: (asked: AskedRevit) => RevitAnswer) {
  const asked: AskedRevit[] = [];
  const server = createServer(async (request, response) => {
    const text = Buffer.concat(await request.toArray()).toString();
    const { method = '', url: address = '', headers } = request;
    const token = headers['x-dolva-token'];
    const question = {
      method,
      address,
      body: text === '' ? undefined : JSON.parse(text),
      token: textOr(token, undefined),
    };
    asked.push(question);
    const { status = 200, body, stalls = false } = answer(question);
    response.statusCode = status;
    const content = typeof body === 'string' ? body : JSON.stringify(body);
    if (stalls) response.write(content);
    else response.end(content);
  });
  await new Promise<void>((resolve) => server.listen(0, '127.0.0.1', resolve));
  ends.push(() => {
    server.closeAllConnections();
    server.close();
  });
  return { port: (server.address() as AddressInfo).port, asked };
}
