import type { PathLike } from 'node:fs';
import { expect, test, vi } from 'vitest';
import { answersWithin, targetStatus } from './answering';

vi.mock('node:fs/promises', async (original) => {
  const { default: real } = await original<{ default: typeof import('node:fs/promises') }>();
  // A folder called "link" leads to a server that doesn't respond.
  const stat = (path: PathLike) => (String(path).includes('link') ? new Promise(() => {}) : real.stat(path));
  return { ...real, default: { ...real, stat } };
});

test('a link to a server that doesn’t respond leaves the disk with the link usable', async () => {
  const folder = process.platform === 'win32' ? 'D:\\projects' : '/mnt/projects';
  expect(await targetStatus(`${folder}/link`)).toBe(null);
  expect(await answersWithin(`${folder}/plan.pdf`, 1000)).toBe(true);
});
