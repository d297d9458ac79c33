import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { pathToFileURL } from 'node:url';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { canRunApp } from './recentNode.mjs';

let folder;
beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), 'dolva-node-'));
});
afterEach(() => rmSync(folder, { recursive: true }));

test.each([
  ['20.20.2', false],
  ['24.15.0', false],
  ['24.16.0', true],
  ['25.9.0', false],
  ['26.0.0', false],
  ['26.1.0', true],
  ['27.0.0', true],
])('Node %s can run the app: %s', (version, expected) => {
  expect(canRunApp(version)).toBe(expected);
});

/**
 * Starts a script that continues in another process. That process writes each signal that it receives to
 * `signals`, and ends with exit code 7 a moment after the first one.
 */
async function startContinued() {
  const script = join(folder, 'script.mjs');
  const signals = join(folder, 'signals');
  writeFileSync(
    script,
    `import { appendFileSync } from 'node:fs';
    import { continueIn, endWithStarter } from ${JSON.stringify(pathToFileURL(join(import.meta.dirname, 'recentNode.mjs')))};
    if (!process.channel) await continueIn(process.execPath, console.error);
    endWithStarter();
    for (const signal of ['SIGINT', 'SIGTERM', 'SIGHUP']) process.on(signal, () => {
      appendFileSync(${JSON.stringify(signals)}, signal + ' ');
      setTimeout(() => process.exit(7), 200);
    });
    setTimeout(() => {}, 60000);
    console.log(process.argv[2]);`,
  );
  const starter = spawn(process.execPath, [script, 'ready'], {
    stdio: ['ignore', 'pipe', 'inherit'],
    detached: true,
  });
  const [printed] = await once(starter.stdout, 'data');
  expect(String(printed)).toBe('ready\n');
  return { starter, received: () => readFileSync(signals, 'utf8').trim().split(' ').sort() };
}

test.skipIf(process.platform === 'win32')('Ctrl+C never sends the same signal twice', async () => {
  const { starter, received } = await startContinued();
  // A terminal signals the whole process group.
  process.kill(-starter.pid, 'SIGINT');
  expect(await once(starter, 'exit')).toEqual([7, null]);
  expect(received()).toEqual(['SIGINT', 'SIGTERM']);
});

test('the app ends properly if the waiting Node is killed', async () => {
  const { starter, received } = await startContinued();
  starter.kill('SIGKILL');
  await vi.waitFor(() => expect(received()).toEqual(['SIGTERM']));
});
