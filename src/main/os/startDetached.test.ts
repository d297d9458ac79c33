import { expect, test } from 'vitest';
import { startDetached } from './startDetached';

test('resolves with the reason when a program cannot start, also where Node throws', async () => {
  expect(await startDetached(process.execPath, ['--version'])).toBeNull();
  expect(await startDetached('no-such-program', [])).toContain('ENOENT');
  expect(await startDetached('not\0valid', [])).toContain('null bytes');
});
