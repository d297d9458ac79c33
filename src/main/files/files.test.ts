import { mkdir, mkdtemp, readdir, rm, truncate, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { pathToFileURL } from 'node:url';
import { afterAll, beforeAll, describe, expect, it, vi } from 'vitest';
import { ScriptedShell } from '../../shell/scripted/ScriptedShell';
import { posixTest } from '../../shell/testing/systems';
import { openPage } from '../handlers/testing/openPage';
import { createFiles, type Files } from './files';

/** Folder of a server that doesn't respond. */
const SERVER = '/mnt/office';

vi.mock('../../shell/answering', async (original) => ({
  ...(await original<typeof import('../../shell/answering')>()),
  answersWithin: async (path: string) => !path.startsWith(SERVER),
}));

const MIB = 1024 * 1024;

let home: string;
let files: Files;

beforeAll(async () => {
  home = await mkdtemp(join(tmpdir(), 'dolva-files-'));
  files = createFiles({ home, shell: new ScriptedShell() });
  await mkdir(join(home, 'plans.v2'));
  await writeFile(join(home, 'a b.PDF'), 'pdf');
  await writeFile(join(home, 'dot.PNG'), 'png');
  await writeFile(join(home, 'large.bin'), '');
  // A sparse file takes no space on the disk.
  await truncate(join(home, 'large.bin'), 600 * MIB);
});

afterAll(() => rm(home, { recursive: true, maxRetries: 10 }));

describe('information about a path', () => {
  it.each([
    [
      '~/a b.PDF',
      { exists: true, kind: 'file', size: 3, ext: 'pdf', mime: 'application/pdf', name: 'a b.PDF' },
    ],
    ['~/plans.v2', { exists: true, kind: 'folder', size: 0, ext: '', mime: null, name: 'plans.v2' }],
    ['~/gone.txt', { exists: false, kind: null, size: 0, ext: '', mime: null, name: 'gone.txt' }],
    [`${SERVER}/plan.pdf`, { exists: false, isOutOfReach: true, name: 'plan.pdf' }],
  ])('%s', async (path, expected) => {
    expect(await files.stat(path)).toMatchObject(expected);
  });

  it('describes a missing path as an empty file', async () => {
    const path = join(home, 'gone.txt');
    const entry = { path, name: 'gone.txt', kind: 'file', size: 0, ext: '', mime: null };
    expect(await files.entry('~/gone.txt')).toEqual(entry);
  });
});

describe('reading a file', () => {
  it('returns its path, for paths and file URLs', async () => {
    const path = join(home, 'a b.PDF');
    for (const given of [path, ` ${path} `, '~/a b.PDF', pathToFileURL(path).href]) {
      expect(await files.read(given)).toMatchObject({ path });
    }
  });

  posixTest('keeps a space at the end of a name', async () => {
    const path = join(home, 'notes ');
    await writeFile(path, '');
    expect(await files.read(path)).toMatchObject({ path });
  });

  it.each([
    [' ', 'A file path is required'],
    ['file://%', 'Invalid file URL'],
    ['/a\0b', 'Invalid path'],
    ['a b.PDF', 'Only absolute paths can be read'],
    ['~', 'Not a file'],
    ['~/gone.txt', 'That item no longer exists.'],
    [`${SERVER}/plan.pdf`, 'The drive or server of this file doesn’t answer.'],
    ['~/large.bin', 'File too large (600 MB)'],
  ])('refuses %j', async (path, message) => {
    await expect(files.read(path)).rejects.toThrow(new Error(message));
  });

  it('returns only small images as data URLs', async () => {
    const path = join(home, 'dot.PNG');
    expect(await files.readImage(path)).toBe('data:image/png;base64,cG5n');
    expect(await files.readImage(path, 2)).toBeNull();
    expect(await files.readImage(join(home, 'a b.PDF'))).toBeNull();
    expect(await files.readImage(join(home, 'gone.png'))).toBeNull();
  });
});

describe('pasted images', () => {
  it('never replace one another', async () => {
    vi.useFakeTimers({ now: new Date(2031, 0, 2, 3, 4, 5), toFake: ['Date'] });
    try {
      const picture = new Uint8Array([1, 2]);
      expect(await files.savePastedImage(picture, 'IMAGE/JPEG')).toMatchObject({ size: 2, ext: 'jpg' });
      await files.savePastedImage(picture, 'image/jpeg');
      expect(await readdir(join(home, 'Dolva', 'pasted'))).toEqual([
        'Pasted image 2031-01-02 at 03.04.05 (2).jpg',
        'Pasted image 2031-01-02 at 03.04.05.jpg',
      ]);
    } finally {
      vi.useRealTimers();
    }
  });

  it.each([
    ['image/svg+xml', 1],
    ['image/png', 0],
    ['image/png', 25 * MIB + 1],
  ])('of type %s and %i bytes are refused', async (type, size) => {
    expect(await files.savePastedImage(new Uint8Array(size), type)).toBeNull();
  });
});

it('opens dialogs for the requested kinds of items', async () => {
  const shell = new ScriptedShell();
  const page = openPage({ files: createFiles({ home, shell }) }, shell);
  shell.openAnswers.push(['/b', '/a']);
  expect(await page.request('dolva:dialog:open', { mode: 'folders' })).toMatchObject([
    { path: '/b' },
    { path: '/a' },
  ]);
  expect(shell.dialogsShown).toMatchObject([{ files: false, folders: true, several: true }]);
  expect(await page.request('dolva:dialog:open', { mode: 'any', multi: false })).toEqual([]);
  expect(shell.dialogsShown[1]).toMatchObject({ files: true, folders: true, several: false });
});
