import { expect, test } from 'vitest';
import { loadedOnce, nativeModuleStatus } from './nativeModules';

test('a module is loaded only once, even if that fails', async () => {
  let attempts = 0;
  const load = loadedOnce(async () => {
    attempts += 1;
    throw new Error('built for another system');
  });
  expect(await Promise.all([load(), load()])).toEqual(
    Array(2).fill({ ok: false, error: 'built for another system' }),
  );
  await load();
  expect(attempts).toBe(1);
});

test('reports whether each module is available, and why not', async () => {
  const { input_driver, pty } = await nativeModuleStatus();
  expect(input_driver).toEqual({ available: false, error: 'This build has no mouse and keyboard module.' });
  // The package is optional, so this depends on the machine.
  expect(pty.available).toBe(pty.error === null);
});
