import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import { afterEach } from 'vitest';
import { textOr } from '../../../shared/read';
import type { RevitBridge, RevitHolder } from '../parts';

const ends: (() => void)[] = [];
afterEach(() => {
  for (const end of ends.splice(0)) end();
});

/** Whatever document is asked for, it is open on that port. */
export const inRevitAt =
  (port: number): RevitBridge['inRevit'] =>
  (_path, task) =>
    // Only what the callers ask of it.
    task({ port } as RevitHolder);

export interface AskedRevit {
  readonly method: string;
  /** With its query. */
  readonly address: string;
  readonly token: string | undefined;
  readonly body: unknown;
}

/** Sent as it stands when it is a text, else as JSON. Without an end half of it comes, and then nothing. */
export interface RevitAnswer {
  readonly status?: number;
  readonly body: unknown;
  readonly stalls?: boolean;
}

/** A bridge that says whatever a test wants to hear, until the test ends. */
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
