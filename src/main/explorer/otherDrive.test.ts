import {
  existsSync,
  mkdirSync,
  readdirSync,
  readFileSync,
  rmSync,
  statSync,
  symlinkSync,
  utimesSync,
  writeFileSync,
} from 'node:fs';
import { copyFile, lutimes, rename } from 'node:fs/promises';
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
    lutimes: vi.fn(real.lutimes),
    rename: vi.fn(renameOnDrive),
    realpath: realPathOffDrive,
  };
});

test('an item is moved to another drive, unless it doesn’t stop changing', async () => {
  const root = temporaryFolder();
  mkdirSync(join(root, 'scans', 'north'), { recursive: true });
  mkdirSync(join(root, 'drive'));
  const scan = join(root, 'scans', 'north', '1.las');
  writeFileSync(scan, 'points');
  utimesSync(scan, 1000, 1000);
  // Links to a folder that contains them must not be followed. Wine can't create any.
  const links = isUnderWine ? [] : ['up', 'up too'];
  for (const name of links) symlinkSync('..', join(root, 'scans', 'north', name), 'junction');
  const owner = new Owner('explorer test');
  const explorer = createExplorer({ platform: process.platform, owner, moveToTrash: async () => [] });
  await explorer.openRoot(1, root, () => {});
  const move = (name: string) =>
    explorer.importEntries(1, { mode: 'move', targetDir: join(root, 'drive'), sources: [join(root, name)] });

  expect(await explorer.openRoot(2, join(root, 'drive'), () => {})).toMatchObject({ ok: true });
  expect(await move('scans')).toMatchObject({ imported: [{ to: join(root, 'drive', 'scans') }], failed: [] });
  const moved = join(root, 'drive', 'scans', 'north', '1.las');
  expect([readFileSync(moved, 'utf8'), statSync(moved).mtimeMs]).toEqual(['points', 1_000_000]);
  expect(existsSync(join(root, 'scans'))).toBe(false);

  // What changes after the copy, before the original is deleted, isn't deleted.
  const plans = join(root, 'plans');
  mkdirSync(plans);
  for (const name of ['a.pdf', 'b.pdf']) writeFileSync(join(plans, name), 'old');
  vi.mocked(lutimes).mockImplementationOnce(async () => {
    for (const name of ['b.pdf', 'c.pdf']) writeFileSync(join(plans, name), 'changed');
  });
  const message = 'It was copied, but the original could not be removed. It was changed in the meantime.';
  expect(await move('plans')).toMatchObject({ imported: [], failed: [{ message }] });
  expect(readdirSync(join(root, 'drive', 'plans'))).toEqual(['a.pdf', 'b.pdf']);
  expect(readdirSync(plans)).toEqual(['b.pdf', 'c.pdf']);
  rmSync(join(root, 'drive', 'plans'), { recursive: true });

  // A file that changes during its copy is copied again.
  const log = join(root, 'log.txt');
  let lines = '';
  const write = async () => {
    lines += 'line\n';
    writeFileSync(log, lines);
    utimesSync(log, 1000, 1000);
  };
  await write();
  vi.mocked(copyFile).mockImplementationOnce(write);
  const copy = { mode: 'copy', targetDir: join(root, 'drive'), sources: [log] } as const;
  expect(await explorer.importEntries(1, copy)).toMatchObject({ imported: [{ from: log }], failed: [] });
  expect(readFileSync(join(root, 'drive', 'log.txt'), 'utf8')).toBe('line\nline\n');
  rmSync(join(root, 'drive', 'log.txt'));

  // A virus scanner holds the copy while another program saves a file with the same name.
  const taken = join(root, 'drive', 'log.txt');
  vi.mocked(rename).mockImplementationOnce(async () => {
    writeFileSync(taken, 'by a colleague');
    throw Object.assign(new Error('EBUSY: resource busy or locked'), { code: 'EBUSY' });
  });
  expect(await explorer.importEntries(1, copy)).toMatchObject({ imported: [], failed: [{ code: 'exists' }] });
  expect(readFileSync(taken, 'utf8')).toBe('by a colleague');
  rmSync(taken);

  vi.mocked(copyFile).mockImplementation(write);
  expect(await move('log.txt')).toMatchObject({ imported: [], failed: [{ code: 'busy' }] });
  expect(readdirSync(join(root, 'drive'))).toEqual(['scans']);
  expect(existsSync(log)).toBe(true);
  owner.end();
});
