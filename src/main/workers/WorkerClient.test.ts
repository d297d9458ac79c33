import { afterEach, beforeAll, describe, expect, it, vi } from 'vitest';
import { isRunning } from '../os/testing/isRunning';
import { buildWorker } from './testing/buildWorker';
import type { sums } from './testing/sums';
import { WorkerClient, WorkerTimeout } from './WorkerClient';
import { startChild, startThread } from './workers';

let program: URL;
beforeAll(async () => {
  program = await buildWorker(new URL('./testing/sums.ts', import.meta.url));
});

let client: WorkerClient<typeof sums>;
afterEach(() => client.kill());

describe.each([
  ['a thread', startThread],
  ['a process of its own', startChild],
])('%s', (_kind, start) => {
  const open = () => {
    const started = vi.fn(() => start(program));
    client = new WorkerClient({ name: 'sums', start: started });
    return started;
  };

  it('handles requests in order, and continues after a failure', async () => {
    const started = open();
    const late = client.request('addLate', [1, 1, 50]);
    const answers = [late, client.request('add', [2, 2])];
    await expect(client.request('refuse', ['No sum.'])).rejects.toThrow('No sum.');
    expect(await Promise.all(answers)).toEqual([2, 4]);
    expect(started).toHaveBeenCalledTimes(1);
  });

  it('is killed after a timeout, rejects pending requests, and starts again at the next one', async () => {
    const started = open();
    await client.request('add', [0, 0]);
    const stuck = client.request('hang', [], 300);
    const waiting = client.request('add', [1, 1]);
    const outcomes = await Promise.allSettled([stuck, waiting]);
    expect(outcomes).toMatchObject([
      { reason: new WorkerTimeout('sums: hang took longer than 0 s') },
      { reason: new Error('sums stopped') },
    ]);
    expect(await client.request('add', [2, 2])).toBe(4);
    expect(started).toHaveBeenCalledTimes(2);
  });

  it('doesn’t count the time that a request waits for earlier ones', async () => {
    open();
    await client.request('add', [0, 0]);
    const long = client.request('addLate', [1, 1, 600], 10_000);
    expect(await client.request('addLate', [2, 2, 10], 400)).toBe(4);
    expect(await long).toBe(2);
  });

  it('rejects all pending requests after a crash, and starts again', async () => {
    open();
    const outcomes = await Promise.allSettled([client.request('crash', []), client.request('add', [1, 1])]);
    expect(outcomes.map(({ status }) => status)).toEqual(['rejected', 'rejected']);
    expect(await client.request('add', [2, 2])).toBe(4);
  });

  it('finishes pending requests before it ends, and accepts no new ones', async () => {
    open();
    const last = client.request('addLate', [1, 1, 50]);
    const ended = client.end();
    await expect(client.request('add', [1, 1])).rejects.toThrow('sums stopped');
    await ended;
    expect(await last).toBe(2);
  });
});

it('kills a process in the middle of its work', async () => {
  client = new WorkerClient({ name: 'sums', start: () => startChild(program) });
  const pid = await client.request('pid', []);
  const stuck = client.request('hang', []);
  client.kill();
  await expect(stuck).rejects.toThrow('sums stopped');
  await vi.waitFor(() => expect(isRunning(pid)).toBe(false));
});
