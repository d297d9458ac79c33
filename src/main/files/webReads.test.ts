import { createServer, type RequestListener } from 'node:http';
import type { AddressInfo } from 'node:net';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { createWebReads } from './webReads';

const MIB = 1024 * 1024;

/** Behaviour of the server, by path. */
const answers: Readonly<Record<string, RequestListener>> = {
  '/plan.pdf': (request, response) => response.end(`plan for ${request.headers.cookie ?? 'nobody'}`),
  '/moved': (_request, response) => response.writeHead(302, { location: '/plan.pdf' }).end(),
  '/none': (_request, response) => response.writeHead(204).end(),
  '/missing': (_request, response) => response.writeHead(404).end('not here'),
  '/announced': (_request, response) => {
    response.writeHead(200, { 'content-length': 600 * MIB }).flushHeaders();
  },
  '/endless': (_request, response) => {
    const send = () => response.write(Buffer.alloc(MIB), (error) => error || send());
    send();
  },
  '/slow': async (_request, response) => {
    for (const word of ['one ', 'two ', 'three ', 'four']) {
      response.write(word);
      await new Promise((wait) => setTimeout(wait, 200));
    }
    response.end();
  },
  '/broken': (request) => request.socket.destroy(),
  '/stuck': (_request, response) => void response.write('begins'),
};

const server = createServer((request, response) => answers[request.url ?? '']?.(request, response));
let origin: string;
beforeAll(async () => {
  await new Promise<void>((resolve) => server.listen(0, '127.0.0.1', resolve));
  origin = `http://127.0.0.1:${(server.address() as AddressInfo).port}`;
});
afterAll(() => {
  server.close();
  server.closeAllConnections();
});

const textOf = (bytes: Uint8Array) => Buffer.from(bytes).toString();

test.each([
  ['/plan.pdf ', 'plan for nobody'],
  ['/moved', 'plan for nobody'],
  ['/none', ''],
  ['/slow', 'one two three four'],
])('%s is read completely', async (path, content) => {
  const { readUrlToBuffer } = createWebReads({ stallMs: 600 });
  expect(textOf(await readUrlToBuffer(` ${origin}${path}`, ''))).toBe(content);
});

test.each([
  [' ', 'A web address is required'],
  ['plan.pdf', 'Invalid web address'],
  ['ftp://127.0.0.1/plan.pdf', 'Only http and https links can be opened'],
  ['/missing', 'HTTP 404 Not Found'],
  ['/announced', 'File too large (600 MB)'],
  ['/endless', 'File too large (over 8 MB)'],
  ['/stuck', 'The server stopped responding'],
  ['/broken', 'other side closed'],
])('%s is refused: %s', async (address, message) => {
  const { readUrlToBuffer } = createWebReads({ largest: 8 * MIB, stallMs: 1500 });
  const whole = address.startsWith('/') ? origin + address : address;
  await expect(readUrlToBuffer(whole, 'read')).rejects.toThrow(new Error(message));
});

test('a read can be cancelled, even if an older one with the same id has ended', async () => {
  const { readUrlToBuffer, cancelUrlRead } = createWebReads();
  const older = readUrlToBuffer(`${origin}/slow`, 'same');
  const newer = readUrlToBuffer(`${origin}/stuck`, 'same');
  expect(textOf(await older)).toBe('one two three four');
  cancelUrlRead('other');
  cancelUrlRead('same');
  await expect(newer).rejects.toThrow(new Error('Cancelled'));
});
