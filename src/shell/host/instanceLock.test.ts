import { spawnSync } from 'node:child_process';
import { existsSync, mkdtempSync, rmSync } from 'node:fs';
import type { Server } from 'node:net';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, beforeEach, expect, test } from 'vitest';
import { isUnderWine, posixTest } from '../testing/systems';
import { takeInstanceLock } from './instanceLock';

let folder: string;
let held: Server[];

beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), 'dolva-lock-'));
  held = [];
});
afterEach(() => {
  for (const server of held) server.close();
  rmSync(folder, { recursive: true, maxRetries: 10 });
});

async function start(onSecondStart = () => true): Promise<Server | null> {
  const lock = await takeInstanceLock(folder, process.platform, onSecondStart);
  if (lock) held.push(lock);
  return lock;
}

posixTest('after a crash, only one of several starts keeps running, and the others notify it', async () => {
  const socket = join(folder, 'instance.sock');
  const crash = `require('net').createServer().listen(${JSON.stringify(socket)}, () => process.kill(process.pid, 'SIGKILL'))`;
  spawnSync(process.execPath, ['-e', crash]);
  expect(existsSync(socket)).toBe(true);
  let notifications = 0;
  const starts = await Promise.all(
    Array.from({ length: 6 }, () =>
      start(() => {
        notifications += 1;
        return true;
      }),
    ),
  );
  expect(starts.filter(Boolean)).toHaveLength(1);
  expect(notifications).toBeGreaterThanOrEqual(5);
  expect(await start()).toBeNull();
});

// Skipped under Wine, where two programs can listen on the same pipe, so a second start isn't detected.
const lockTest = test.skipIf(isUnderWine);

lockTest('a start while the first instance is quitting waits for its end and then runs', async () => {
  const first = await start(() => false);
  const connected = new Promise((resolve) => first?.once('connection', resolve));
  const second = start();
  const socket = (await connected) as { destroy(): void };
  first?.close();
  socket.destroy();
  expect(await second).not.toBeNull();
});

lockTest('a start reports if the first instance doesn’t respond', async () => {
  await start();
  const [first] = held;
  first?.removeAllListeners('connection');
  const second = takeInstanceLock(folder, process.platform, () => true, 100);
  await expect(second).rejects.toThrow('does not respond');
});
