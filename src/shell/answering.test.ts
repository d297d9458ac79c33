import type { PathLike } from 'node:fs';
import { expect, test, vi } from 'vitest';
import { answersWithin, targetStatus } from './answering';

/** Number of queries that wait for a server that doesn't respond. Folders called "link" lead to it. */
const waiting = vi.hoisted(() => ({ count: 0 }));

vi.mock('node:fs/promises', async (original) => {
  const { default: real } = await original<{ default: typeof import('node:fs/promises') }>();
  const stat = (path: PathLike) => {
    if (!String(path).includes('link')) return real.stat(path);
    waiting.count += 1;
    return new Promise(() => {});
  };
  return { ...real, default: { ...real, stat } };
});

const isWindows = process.platform === 'win32';

test.each([
  ['a network drive', isWindows ? 'D:\\projects' : '/mnt/projects'],
  ['the local disk', isWindows ? 'C:\\projects' : '/projects'],
])('a link on %s to a server that doesn’t respond leaves the disk usable', async (_, folder) => {
  waiting.count = 0;
  const behind = Array.from({ length: 20 }, (_, index) => `${folder}/link/${index}/plan.pdf`);
  const responses = await Promise.all(behind.map((path) => answersWithin(path, 100)));
  expect(new Set(responses)).toEqual(new Set([false]));
  expect(await targetStatus(`${folder}/link`)).toBe(null);
  expect(await answersWithin(`${folder}/plan.pdf`, 1000)).toBe(true);
  // Each of them occupies one of Node's threads.
  expect(waiting.count).toBeLessThan(3);
});
