import { chmodSync, chownSync, readdirSync, readFileSync, statSync, writeFileSync } from 'node:fs';
import { chown, open, rename } from 'node:fs/promises';
import { dirname, join } from 'node:path';
import { expect, test, vi } from 'vitest';
import { reasonOf } from '../../node/reasonOf';
import { temporaryFolder } from '../agent/testing/temporaryFolder';
import { replaceFile } from './replaceFile';

vi.mock('node:fs/promises', async (original) => {
  const real = await original<typeof import('node:fs/promises')>();
  return { ...real, chown: vi.fn(real.chown), open: vi.fn(real.open), rename: vi.fn(real.rename) };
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

test('an error in a write-protected folder names the folder', async () => {
  const folder = temporaryFolder();
  vi.mocked(open).mockImplementationOnce(async (path) => {
    throw Object.assign(new Error(), { code: 'EACCES', path });
  });
  const failure = await replaceFile(join(folder, 'new.txt'), Buffer.from('new')).catch(reasonOf);
  expect(failure).toBe(`Dolva has no permission for ${folder}.`);
});

// Only root can give a file to other users, as an office server does.
test.skipIf(process.getuid?.() !== 0)(
  'the people who could read and write a shared file still can, whether or not the system lets its group be set',
  async () => {
    const file = join(temporaryFolder(), 'rooms.csv');
    const fail = async () => {
      throw new Error('EPERM');
    };
    for (const refuses of [false, true]) {
      writeFileSync(file, 'a long old text');
      chownSync(file, 1001, 1002);
      chmodSync(file, 0o664);
      if (refuses) vi.mocked(chown).mockImplementationOnce(fail).mockImplementationOnce(fail);
      await replaceFile(file, Buffer.from('new'));
      const { uid, gid, mode } = statSync(file);
      expect({ uid, gid, mode: mode & 0o777 }).toEqual({ uid: 1001, gid: 1002, mode: 0o664 });
      expect(readFileSync(file, 'utf8')).toBe('new');
      expect(readdirSync(dirname(file))).toEqual(['rooms.csv']);
    }
  },
);
