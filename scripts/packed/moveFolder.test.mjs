import { renameSync } from 'node:fs';
import { expect, test, vi } from 'vitest';
import { moveFolder } from './moveFolder.mjs';

vi.mock('node:fs', () => ({ renameSync: vi.fn() }));

const refuse = (code) => () => {
  throw Object.assign(new Error(code), { code });
};

test.each([
  ['Windows', 'a file that is held for a moment', 'EPERM', 'win32', false, 2],
  ['Windows', 'a full disk', 'ENOSPC', 'win32', false, 1],
  ['Windows', 'a folder that another start has moved', 'EPERM', 'win32', true, 1],
  ['Linux', 'a missing permission', 'EACCES', 'linux', false, 1],
])('on %s, %s', (_system, _case, code, platform, isDone, tries) => {
  vi.mocked(renameSync).mockReset().mockImplementationOnce(refuse(code));
  const move = () => moveFolder('from', 'to', () => isDone, platform);
  if (tries === 1) expect(move).toThrow(code);
  else move();
  expect(renameSync).toHaveBeenCalledTimes(tries);
});
