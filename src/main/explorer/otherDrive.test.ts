import {
  mkdirSync,
  readdirSync,
  readFileSync,
  rmSync,
  statSync,
  symlinkSync,
  utimesSync,
  writeFileSync,
} from 'node:fs';
import { copyFile, rename } from 'node:fs/promises';
import { join } from 'node:path';
import { expect, test, vi } from 'vitest';
import { Owner } from '../../shared/lifecycle';
import { isUnderWine } from '../../shell/testing/systems';
import { temporaryFolder } from '../agent/testing/temporaryFolder';
import { createExplorer } from './explorer';

vi.mock('node:fs/promises', async (original) => {
  const real = await original<typeof import('node:fs/promises')>();
  // A folder called "drive" stands for another drive, to which nothing can be renamed.
  const isOnDrive = (path: unknown) => String(path).includes('drive');
  const renameOnDrive: typeof rename = async (from, to) => {
    if (isOnDrive(from) === isOnDrive(to)) return real.rename(from, to);
    throw Object.assign(new Error('EXDEV: cross-device link not permitted'), { code: 'EXDEV' });
  };
  // Windows doesn't know the real paths on some drives.
  const realPathOffDrive = async (path: string) => {
    if (!isOnDrive(path)) return real.realpath(path);
    throw Object.assign(new Error('EISDIR: illegal operation on a directory, realpath'), { code: 'EISDIR' });
  };
  return {
    ...real,
    copyFile: vi.fn(real.copyFile),
    rename: vi.fn(renameOnDrive),
    realpath: realPathOffDrive,
  };
});

test('an item is copied to another drive, but not moved there', async () => {
  const root = temporaryFolder();
  const drive = join(root, 'drive');
  const scans = join(root, 'scans');
  const scan = join(scans, 'north', '1.las');
  mkdirSync(drive);
  mkdirSync(join(scans, 'north'), { recursive: true });
  writeFileSync(scan, 'points');
  utimesSync(scan, 1000, 1000);
  // Links to a folder that contains them must not be followed. Wine can't create any.
  const links = isUnderWine ? [] : ['up', 'up too'];
  for (const name of links) symlinkSync('..', join(scans, 'north', name), 'junction');
  const owner = new Owner('explorer test');
  const explorer = createExplorer({ platform: process.platform, owner, moveToTrash: async () => [] });
  await explorer.openRoot(1, root, () => {});
  const bring = (mode: 'copy' | 'move', source: string) =>
    explorer.importEntries(1, { mode, targetDir: drive, sources: [source] });
  expect(await explorer.openRoot(2, drive, () => {})).toMatchObject({ ok: true });

  const message = 'The folder is on another drive. Copy it there instead.';
  expect(await bring('move', scans)).toMatchObject({ imported: [], failed: [{ message }] });
  expect(await bring('copy', scans)).toMatchObject({ imported: [{ to: join(drive, 'scans') }], failed: [] });
  for (const copied of [scan, join(drive, 'scans', 'north', '1.las')]) {
    expect([readFileSync(copied, 'utf8'), statSync(copied).mtimeMs]).toEqual(['points', 1_000_000]);
  }

  // A virus scanner holds the copy while another program saves a file with the same name.
  const taken = join(drive, '1.las');
  vi.mocked(rename).mockImplementationOnce(async () => {
    writeFileSync(taken, 'by a colleague');
    throw Object.assign(new Error('EBUSY: resource busy or locked'), { code: 'EBUSY' });
  });
  expect(await bring('copy', scan)).toMatchObject({ imported: [], failed: [{ code: 'exists' }] });
  expect(readFileSync(taken, 'utf8')).toBe('by a colleague');
  rmSync(taken);

  // A file that changes during its copy would be incomplete.
  vi.mocked(copyFile).mockImplementationOnce(async () => writeFileSync(scan, 'more points'));
  expect(await bring('copy', scans)).toMatchObject({ imported: [], failed: [{ code: 'busy' }] });
  expect(readdirSync(drive)).toEqual(['scans']);
  owner.end();
});
