import { readdirSync, readFileSync, writeFileSync } from 'node:fs';
import { rename } from 'node:fs/promises';
import { join } from 'node:path';
import { expect, test, vi } from 'vitest';
import { temporaryFolder } from '../agent/testing/temporaryFolder';
import { replaceFile } from './replaceFile';

vi.mock('node:fs/promises', async (original) => {
  const real = await original<typeof import('node:fs/promises')>();
  return { ...real, rename: vi.fn(real.rename) };
});

test('a file in use is replaced as soon as it is free, or stays unchanged', async () => {
  const folder = temporaryFolder();
  const file = join(folder, 'plan.json');
  writeFileSync(file, 'old');
  const fail = (code: string) => Object.assign(new Error(code), { code });
  vi.mocked(rename).mockRejectedValueOnce(fail('ENOSPC'));
  await expect(replaceFile(file, Buffer.from('new'))).rejects.toThrow('ENOSPC');
  expect(readFileSync(file, 'utf8')).toBe('old');
  vi.mocked(rename).mockRejectedValueOnce(fail('EBUSY')).mockRejectedValueOnce(fail('EPERM'));
  await replaceFile(file, Buffer.from('new'));
  expect(readFileSync(file, 'utf8')).toBe('new');
  expect(readdirSync(folder)).toEqual(['plan.json']);
});
