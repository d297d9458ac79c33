import fs from 'node:fs';
import { expect, test, vi } from 'vitest';
import { moveOverSync } from './moveOverSync';

test.each([
  ['retries if a virus scanner briefly locks the file', 'EPERM', {}, 2],
  ['fails immediately if the disk is full', 'ENOSPC', {}, 1],
  ['fails immediately if another instance has moved the folder', 'EPERM', { isSettled: () => true }, 1],
  ['fails if the file stays locked', 'EBUSY', { patienceMs: -1 }, 1],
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
