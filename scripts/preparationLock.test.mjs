import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { mkdtempSync, rmSync, utimesSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { pathToFileURL } from 'node:url';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { lockPreparation } from './preparationLock.mjs';

let folder;
beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), 'dolva-lock-'));
  vi.spyOn(console, 'log').mockImplementation(() => {});
});
afterEach(() => rmSync(folder, { recursive: true }));

/** Takes the lock in another process and resolves with the process. */
async function lockElsewhere() {
  const module = pathToFileURL(join(import.meta.dirname, 'preparationLock.mjs')).href;
  const script = `import { lockPreparation } from ${JSON.stringify(module)};
    await lockPreparation(${JSON.stringify(folder)});
    console.log('locked');
    setInterval(() => {}, 1000);`;
  const child = spawn(process.execPath, ['--input-type=module', '-e', script]);
  await once(child.stdout, 'data');
  return child;
}

test('several starts prepare one after the other, also after a crash', async () => {
  const crashing = await lockElsewhere();
  let hasCrashed = false;
  let working = 0;
  const starts = Array.from({ length: 5 }, async () => {
    const release = await lockPreparation(folder);
    working += 1;
    expect(working).toBe(1);
    expect(hasCrashed).toBe(true);
    await new Promise((done) => setTimeout(done, 5));
    working -= 1;
    release();
  });
  await new Promise((done) => setTimeout(done, 50));
  hasCrashed = true;
  crashing.kill('SIGKILL');
  await Promise.all(starts);
});

test('a start doesn’t wait forever for another one', async () => {
  await lockPreparation(folder);
  const second = lockPreparation(folder);
  utimesSync(join(folder, '.cache/preparing'), 0, 0);
  (await second)();
});
