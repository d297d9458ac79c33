import { expect, test } from 'vitest';
import { explorerError } from './failures';

test.each([
  ['win32', 'rename', /open in another program, or you may not change it/],
  ['win32', 'opendir', /^Permission denied\.$/],
  ['darwin', 'opendir', /^macOS keeps this folder closed\. Allow .+ under System Settings/],
  ['darwin', 'rename', /^Permission denied\.$/],
  ['linux', 'rename', /^Permission denied\.$/],
] as const)('%s means by EPERM of %s: %s', (platform, syscall, message) => {
  const error = Object.assign(new Error('EPERM'), { code: 'EPERM', syscall });
  expect(explorerError(error, platform)).toMatchObject({
    code: 'permission',
    message: expect.stringMatching(message),
  });
});
