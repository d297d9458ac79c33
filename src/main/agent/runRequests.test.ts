import { createServer, type Server } from 'node:http';
import type { AddressInfo } from 'node:net';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { createBackend } from '../backend';
import { openAgent } from './testing/openAgent';

let server: Server;
/** Called when the server has received a request that it answers partly or not at all. */
let arrived: () => void;
beforeEach(async () => {
  server = createServer(({ url }, response) => {
    if (url?.includes('quick')) response.end('{"files":[]}');
    else if (url?.includes('half')) response.write('{"files":', arrived);
    else arrived();
  });
  await new Promise<void>((resolve) => server.listen(0, '127.0.0.1', resolve));
});
afterEach(() => {
  vi.useRealTimers();
  server.closeAllConnections();
  server.close();
});

test.each(['none', 'half'])(
  'a stalled download of scripts (%s) ends with its run or after a timeout',
  async (id) => {
    const { port } = server.address() as AddressInfo;
    const backend = createBackend(async () => `http://127.0.0.1:${port}`);
    backend.setAccessToken('key');
    const { call, agent } = openAgent({ backend });
    const download = (run_id: string) => {
      const files = [{ path: 'a.py', sha256: 'a'.repeat(64) }];
      const hasArrived = new Promise<void>((resolve) => {
        arrived = resolve;
      });
      return {
        hasArrived,
        answer: call('function', { name: 'fetch_skill_files', arguments: { files } }, { run_id }),
      };
    };
    const stopped = download(`${id} 1`);
    const waiting = call(
      'function',
      { name: 'fetch_skill_files', arguments: { files: [] } },
      { run_id: 'quick' },
    );
    await stopped.hasArrived;
    agent.cancelRunChildren(`${id} 1`);
    expect(await stopped.answer).toMatchObject({ error: { code: 'cancelled' } });
    expect(await waiting).toMatchObject({ ok: true });

    vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
    const silent = download(`${id} 2`);
    await silent.hasArrived;
    vi.advanceTimersByTime(30_000);
    expect(await silent.answer).toMatchObject({
      error: { message: 'The service did not answer. Try again.' },
    });
  },
);
