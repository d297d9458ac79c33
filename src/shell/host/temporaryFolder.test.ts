import { mkdirSync, mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, onTestFinished, test, vi } from 'vitest';
import { ensureTemporaryFolder } from './temporaryFolder';

test.each([
  ['stays if the app can write to it', ['configured', 'usual'], 'configured'],
  ['is the usual one if the configured one is missing', ['usual'], 'usual'],
  ['is in the app’s data if the usual one is missing as well', [], 'data/tmp'],
])('the folder for temporary files %s', async (_case, existing, expected) => {
  const root = mkdtempSync(join(tmpdir(), 'dolva-temporary-'));
  onTestFinished(() => {
    vi.unstubAllEnvs();
    rmSync(root, { recursive: true });
  });
  for (const name of existing) mkdirSync(join(root, name));
  for (const name of ['TMPDIR', 'TEMP', 'TMP']) vi.stubEnv(name, join(root, 'configured'));
  vi.spyOn(console, 'warn').mockImplementation(() => {});
  await ensureTemporaryFolder(join(root, 'usual'), join(root, 'data'));
  expect(tmpdir()).toBe(join(root, expected));
  mkdtempSync(join(tmpdir(), 'dolva-'));
});
