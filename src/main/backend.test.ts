import { createServer, type Server } from 'node:http';
import type { AddressInfo } from 'node:net';
import { afterEach, beforeEach, expect, test } from 'vitest';
import { createBackend } from './backend';

const asked: (string | undefined)[] = [];
let server: Server;
beforeEach(async () => {
  asked.length = 0;
  server = createServer(({ headers }, response) => {
    asked.push(headers.authorization);
    response.writeHead(headers.authorization === 'Bearer new' ? 200 : 401).end();
  });
  await new Promise<void>((resolve) => server.listen(0, '127.0.0.1', resolve));
});
afterEach(() => void server.close());

test.each([
  ['is renewed by a page, for all who ask at the time', 'new', 200, 4],
  ['stays refused when the page has no other', 'old', 401, 2],
  ['is not asked for again once the user is signed out', null, 401, 2],
])('an expired token %s', async (_what, next, status, requests) => {
  const { port } = server.address() as AddressInfo;
  const backend = createBackend(
    async () => `http://127.0.0.1:${port}`,
    () => {
      setTimeout(() => backend.setAccessToken(next), 20);
      return true;
    },
  );
  backend.setAccessToken('old');
  const answers = await Promise.all([backend.askBackend('a'), backend.askBackend('b')]);
  expect(answers.map((answer) => answer?.status)).toEqual([status, status]);
  expect(asked).toHaveLength(requests);
});
