import { expect, test } from 'vitest';
import { startDetached } from './startDetached';

test('resolves with the reason if a program can’t be started, even if Node throws', async () => {
  expect(await startDetached(process.execPath, ['--version'])).toBeNull();
  expect(await startDetached('no-such-program', [])).toContain('ENOENT');
  expect(await startDetached('not\0valid', [])).toContain('null bytes');
});
