import fs from 'node:fs';
import { expect, test, vi } from 'vitest';
import { moveOverSync } from './moveOverSync';

test.each([
  ['a file that a virus scanner holds for a moment', 'EPERM', {}, 2],
  ['a full disk', 'ENOSPC', {}, 1],
  ['a folder that another start has moved', 'EPERM', { isSettled: () => true }, 1],
  ['a file that stays held', 'EBUSY', { patienceMs: -1 }, 1],
])('%s', (_case, code, options, tries) => {
  const rename = vi.spyOn(fs, 'renameSync').mockImplementation(() => {});
  rename.mockImplementationOnce(() => {
    throw Object.assign(new Error(code), { code });
  });
  const move = () => moveOverSync('from', 'to', options);
  if (tries === 1) expect(move).toThrow(code);
  else move();
  expect(rename).toHaveBeenCalledTimes(tries);
});
