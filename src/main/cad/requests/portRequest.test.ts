import { createServer, type RequestListener } from 'node:http';
import type { AddressInfo } from 'node:net';
import { afterEach, expect, test } from 'vitest';
import { addOnRequest, archicadCall } from '../../archicad/bridge';
import { askBridge } from './bridgeRequest';
import { requestPort, SMALL_ANSWER, scanPorts, wasRequestSent } from './portRequest';

const ends: (() => void)[] = [];
afterEach(() => {
  for (const end of ends.splice(0)) end();
});

async function serve(answer: RequestListener): Promise<number> {
  const server = createServer(answer);
  await new Promise<void>((resolve) => server.listen(0, '127.0.0.1', resolve));
  ends.push(() => {
    server.closeAllConnections();
    server.close();
  });
  return (server.address() as AddressInfo).port;
}

test('the time limit covers the complete response', async () => {
  const stalling = await serve((_request, response) => response.write('{"half":'));
  await expect(requestPort(stalling, { timeoutMs: 50 })).rejects.toThrow(/aborted/);
  const cut = await serve((_request, response) => response.write('{"half":', () => response.destroy()));
  await expect(requestPort(cut, { timeoutMs: 5000 })).rejects.toThrow();
});

test('distinguishes a request that reached no program from one whose response was lost', async () => {
  const cut = await serve((_request, response) => response.destroy());
  const failure = (port: number) => requestPort(port, { timeoutMs: 5000 }).catch((error: unknown) => error);
  expect(wasRequestSent(await failure(cut))).toBe(true);
  expect(wasRequestSent(await failure(1))).toBe(false);
});

test('aborts a response that is too long', async () => {
  const endless = await serve((_request, response) => {
    const more = () => {
      while (!response.destroyed && response.write('more '.repeat(1000)));
    };
    response.on('drain', more);
    more();
  });
  await expect(requestPort(endless, { timeoutMs: 5000, maxBytes: 100_000 })).rejects.toThrow('too large');
});

test('limits the size of a program’s description of itself', async () => {
  const talker = await serve((_request, response) => response.end(' '.repeat(2 * SMALL_ANSWER)));
  const status = {
    method: 'GET',
    route: 'status',
    query: new URLSearchParams(),
    timeoutMs: 5000,
    late: '',
  } as const;
  await expect(askBridge('Revit', talker, status)).rejects.toMatchObject({ code: 'too_large' });
  for (const request of [{ command: 'API.GetProductInfo' }, addOnRequest('GetProjectInfo')]) {
    await expect(archicadCall(talker, request, 5000)).rejects.toThrow('too large');
  }
});

test('a scan returns the programs that respond, ordered by port', async () => {
  const echo = await serve((request, response) => void request.pipe(response));
  const reply = await requestPort(echo, { body: { name: 'Küche' }, timeoutMs: 5000 });
  expect(reply).toEqual({ status: 200, text: '{"name":"Küche"}' });
  const found = await scanPorts([3, 1, 2], async (port) => {
    if (port === 1) throw new Error('refused');
    return port === 2 ? null : port;
  });
  expect(found).toEqual([3]);
});
