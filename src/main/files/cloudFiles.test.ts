import { type Dirent, mkdirSync, symlinkSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { posixTest } from '../../shell/testing/systems';
import { temporaryFolder } from '../agent/testing/temporaryFolder';
import { isOnlyInCloud, withCloudEntries } from './cloudFiles';

test.each([
  ['win32', 5000, 0, 'C:\\Users\\ada\\OneDrive', true],
  ['win32', 5000, 0, '\\\\server\\plans', false],
  ['win32', 5000, 16, 'C:\\', false],
  // Windows stores such small files in the directory entry.
  ['win32', 300, 0, 'C:\\', false],
  ['darwin', 300, 0, '/Users/ada/Library', true],
  ['darwin', 300, 0, '/Volumes/Plans', false],
  ['darwin', 0, 0, '/', false],
  ['linux', 5000, 0, '/', false],
] as const)(
  'on %s, a file of %d bytes in %d blocks at %s is only in the cloud: %s',
  (platform, size, blocks, place, isThere) => {
    expect(isOnlyInCloud({ size, blocks }, place, platform)).toBe(isThere);
  },
);

posixTest('OneDrive files that Windows reports as links are treated as files, real links aren’t', () => {
  const folder = temporaryFolder();
  writeFileSync(join(folder, 'plan.txt'), '');
  mkdirSync(join(folder, 'Plans'));
  symlinkSync(join(folder, 'plan.txt'), join(folder, 'link'));
  const asLink = (name: string) => ({
    name,
    isFile: () => false,
    isDirectory: () => false,
    isSymbolicLink: () => true,
  });
  const reported = ['plan.txt', 'Plans', 'link'].map((name) => asLink(name) as Dirent);
  const kinds = withCloudEntries(folder, reported, 'win32').map((entry) => [
    entry.isFile(),
    entry.isDirectory(),
    entry.isSymbolicLink(),
  ]);
  expect(kinds).toEqual([
    [true, false, false],
    [false, true, false],
    [false, false, true],
  ]);
});
