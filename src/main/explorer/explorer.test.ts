import { writeFileSync } from 'node:fs';
import {
  access,
  appendFile,
  mkdir,
  mkdtemp,
  readdir,
  readFile,
  rename,
  rm,
  stat,
  symlink,
  utimes,
  writeFile,
} from 'node:fs/promises';
import { createServer } from 'node:net';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { setTimeout as pause } from 'node:timers/promises';
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest';
import { Owner } from '../../shared/lifecycle';
import type { ExplorerChange } from '../../shared/records/files';
import { ScriptedShell } from '../../shell/scripted/ScriptedShell';
import { isUnderWine, posixTest } from '../../shell/testing/systems';
import { openPage } from '../handlers/testing/openPage';
import { createExplorer, type Explorer } from './explorer';

/** Folder of a server that doesn't respond. */
const SERVER = '/mnt/office';

vi.mock('../../shell/answering', async (original) => ({
  ...(await original<typeof import('../../shell/answering')>()),
  answersWithin: async (path: string) => !path.endsWith('office'),
}));

const PAGE = 7;
const OUTSIDE = { ok: false, code: 'outside_root', message: 'That path is outside the project folder.' };

let folder: string;
let root: string;
let owner: Owner;
let explorer: Explorer;
let trashed: string[];

beforeEach(async () => {
  folder = await mkdtemp(join(tmpdir(), 'dolva-explorer-'));
  root = join(folder, 'project');
  await mkdir(root);
  owner = new Owner('explorer test');
  trashed = [];
  explorer = createExplorer({
    platform: process.platform,
    owner,
    moveToTrash: async (paths) => {
      trashed.push(...paths);
      for (const path of paths) await rm(path, { recursive: true });
      return paths.map(() => null);
    },
  });
  await explorer.openRoot(PAGE, root, () => {});
});

afterEach(async () => {
  owner.end();
  await rm(folder, { recursive: true, maxRetries: 10 });
});

async function write(...paths: readonly string[]): Promise<void> {
  for (const path of paths) {
    await mkdir(join(root, path, '..'), { recursive: true });
    await writeFile(join(root, path), path);
  }
}

async function listed(path = root): Promise<readonly string[]> {
  const answer = await explorer.readFolder(PAGE, path);
  if (!answer.ok) throw new Error(answer.message);
  return answer.entries.map(({ name }) => name);
}

describe('opening', () => {
  posixTest('returns the folder with its name and key, also for links', async () => {
    await symlink(root, join(folder, 'link'));
    expect(await explorer.openRoot(1, join(folder, 'link', '.'), () => {})).toMatchObject({
      ok: true,
      root: join(folder, 'link'),
      name: 'link',
      key: expect.stringMatching(/project$/),
    });
  });

  it.each([
    [' ', 'not_found', 'Choose a folder.'],
    ['project', 'invalid_name', 'The folder path must be absolute.'],
    ['/nowhere/at/all', 'not_found', 'That item no longer exists.'],
    [SERVER, 'unreachable', 'The drive or server of this folder doesn’t answer.'],
    [import.meta.filename, 'not_directory', 'That is not a folder.'],
  ])('refuses %j', async (path, code, message) => {
    expect(await explorer.openRoot(1, path, () => {})).toEqual({ ok: false, code, message });
  });

  it('keeps the folder that was requested last', async () => {
    await write('a/1', 'b/2');
    const first = explorer.openRoot(PAGE, join(root, 'a'), () => {});
    const second = explorer.openRoot(PAGE, join(root, 'b'), () => {});
    expect(await first).toMatchObject({ code: 'busy' });
    expect(await second).toMatchObject({ ok: true });
    expect(await listed(join(root, 'b'))).toEqual(['2']);
  });

  it('opens nothing if the page has closed its root in the meantime', async () => {
    const opening = explorer.openRoot(PAGE, root, () => {});
    explorer.closeRoot(PAGE);
    expect(await opening).toMatchObject({ code: 'busy' });
    expect(await explorer.readFolder(PAGE, root)).toMatchObject({
      message: 'No project folder is open.',
    });
  });
});

describe('listing', () => {
  it('sorts folders first, then by name without case and accents', async () => {
    await write('B10', 'B9', 'a.txt', 'é.txt', 'e.txt', 'b/x', '.git/x', '~$Report.docx', 'Thumbs.db');
    expect(await listed()).toEqual(['.git', 'b', 'a.txt', 'B9', 'B10', 'e.txt', 'é.txt']);
  });

  posixTest('reports changes in a folder that was read through a link', async () => {
    await write('shared/Plan.pdf');
    await symlink(join(root, 'shared'), join(root, 'linked'));
    const changes: ExplorerChange[] = [];
    await explorer.openRoot(PAGE, root, (change) => changes.push(change));
    expect(await listed(join(root, 'linked'))).toEqual(['Plan.pdf']);
    await write('shared/Section.pdf');
    await vi.waitFor(() => expect(changes.flatMap(({ dirs }) => dirs)).toContain(join(root, 'linked')));
    expect(changes.flatMap(({ files }) => files)).toContain(join(root, 'linked', 'Section.pdf'));
  });

  posixTest('treats links like their target and lists broken ones', async () => {
    await write('real/Plan.PDF');
    await symlink(join(root, 'real'), join(root, 'linked'));
    await symlink(join(root, 'none'), join(root, 'broken'));
    const answer = await explorer.readFolder(PAGE, root);
    expect(answer).toMatchObject({
      truncated: false,
      entries: [
        { name: 'linked', kind: 'folder', symlink: true, size: 0 },
        { name: 'real', kind: 'folder' },
        { name: 'broken', kind: 'file', symlink: true },
      ],
    });
    expect(await explorer.readFolder(PAGE, join(root, 'real'))).toMatchObject({
      entries: [{ path: join(root, 'real', 'Plan.PDF'), size: 13, ext: 'pdf', mtimeMs: expect.any(Number) }],
    });
  });

  // Wine reads the whole folder for each new file, because names may differ only in case.
  it.skipIf(isUnderWine)('returns the first 5,000 entries of a large folder', async () => {
    const names = Array.from({ length: 10_500 }, (_, index) => `f${String(index).padStart(5, '0')}`);
    explorer.closeRoot(PAGE);
    for (const name of names) writeFileSync(join(root, name), '');
    await explorer.openRoot(PAGE, root, () => {});
    const answer = await explorer.readFolder(PAGE, root);
    expect(answer).toMatchObject({ ok: true, truncated: true });
    expect(answer.ok && answer.entries.map(({ name }) => name)).toEqual(names.slice(0, 5000));
  });
});

describe('access outside the root', () => {
  it('is refused for paths', async () => {
    await writeFile(join(folder, 'secret.txt'), 'secret');
    const answers = await Promise.all([
      explorer.readFolder(PAGE, folder),
      explorer.readFolder(PAGE, join(root, '..')),
      explorer.readFolder(PAGE, `${root}/../project/..`),
      explorer.create(PAGE, { parent: folder, name: 'new.txt', kind: 'file' }),
      explorer.rename(PAGE, { path: join(folder, 'secret.txt'), newName: 'mine.txt' }),
    ]);
    expect(answers).toEqual(Array(5).fill(OUTSIDE));
    expect(await readdir(folder)).toEqual(['project', 'secret.txt']);
  });

  posixTest('is refused for links', async () => {
    await writeFile(join(folder, 'secret.txt'), 'secret');
    await symlink(folder, join(root, 'out'));
    await write('a.txt');
    const out = join(root, 'out');
    const answers = await Promise.all([
      explorer.readFolder(PAGE, out),
      explorer.readFolder(PAGE, join(out, 'project')),
      explorer.create(PAGE, { parent: out, name: 'new.txt', kind: 'file' }),
      explorer.rename(PAGE, { path: join(out, 'secret.txt'), newName: 'mine.txt' }),
      explorer.importEntries(PAGE, {
        sources: [join(root, 'a.txt')],
        targetDir: out,
        mode: 'move',
      }),
    ]);
    expect(answers).toEqual(Array(5).fill(OUTSIDE));
    const trash = await explorer.trash(PAGE, { paths: [join(out, 'secret.txt'), root] });
    expect(trash).toMatchObject({
      trashed: [],
      failed: [
        { message: 'The project folder itself cannot be renamed or removed.' },
        { message: OUTSIDE.message },
      ],
    });
    expect(await readdir(folder)).toEqual(['project', 'secret.txt']);
  });

  it('depends on the root of each page', async () => {
    expect(await explorer.readFolder(PAGE + 1, root)).toMatchObject({ code: 'outside_root' });
  });
});

describe('creating', () => {
  it.each([
    [{ name: 'Report', template: 'docx' }, 'Report.docx', 1412],
    [{ name: 'Report.txt', template: 'docx' }, 'Report.txt', 0],
    [{ name: 'empty' }, 'empty', 0],
  ])('makes a file from %o', async (request, name, size) => {
    const path = join(root, name);
    const answer = await explorer.create(PAGE, { parent: root, kind: 'file', ...request });
    expect(answer).toEqual({ ok: true, path });
    expect(await readFile(path)).toHaveLength(size);
  });

  it.each([
    [{ name: 'a.txt', kind: 'file' }, 'exists', '"a.txt" already exists here.'],
    [{ name: 'a.txt', kind: 'folder' }, 'exists', '"a.txt" already exists here.'],
    [{ name: 'a:b', kind: 'file' }, 'invalid_name', 'A name cannot contain ":".'],
    [{ name: 'x', kind: 'file', template: 'exe' }, 'unknown', 'Unknown template.'],
    [{ name: 'x', kind: 'link' }, 'unknown', 'Say whether to create a file or a folder.'],
  ])('refuses %o', async (request, code, message) => {
    await write('a.txt');
    const answer = await explorer.create(PAGE, {
      parent: root,
      ...(request as { name: string; kind: 'file' }),
    });
    expect(answer).toEqual({ ok: false, code, message });
    expect(await readFile(join(root, 'a.txt'), 'utf8')).toBe('a.txt');
  });
});

describe('renaming', () => {
  const rename = (name: string, newName: string) =>
    explorer.rename(PAGE, { path: join(root, name), newName });

  it('never replaces another item', async () => {
    await write('a.txt', 'b.txt');
    expect(await rename('a.txt', 'b.txt')).toMatchObject({ message: '"b.txt" already exists here.' });
    expect(await rename('a.txt', 'A.txt')).toEqual({ ok: true, path: join(root, 'A.txt') });
    expect(await rename('A.txt', 'A.txt')).toEqual({ ok: true, path: join(root, 'A.txt') });
    expect(await rename('gone', 'c')).toMatchObject({ code: 'not_found' });
    expect(await readdir(root)).toEqual(['A.txt', 'b.txt']);
  });
});

describe('trashing', () => {
  it('trashes a folder once, with all of its content', async () => {
    await write('a/b.txt', 'ab.txt');
    const paths = [join(root, 'a', 'b.txt'), join(root, 'a'), join(root, 'gone'), join(root, 'ab.txt')];
    expect(await explorer.trash(PAGE, { paths })).toMatchObject({
      trashed: [paths[1], paths[0], paths[3]],
      failed: [{ path: paths[2], code: 'not_found' }],
    });
    expect(trashed).toEqual([paths[1], paths[3]]);
  });
});

describe('importing', () => {
  const bring = (mode: 'copy' | 'move', targetDir: string, ...sources: readonly string[]) =>
    explorer.importEntries(PAGE, { mode, targetDir: join(root, targetDir), sources });

  it('finds free names for copies', async () => {
    await write('Plan.pdf', 'sub/x');
    const plan = join(root, 'Plan.pdf');
    for (let copy = 0; copy < 3; copy++) await bring('copy', '', plan);
    await bring('copy', '', join(root, 'sub'));
    expect(await readdir(root)).toEqual([
      'Plan copy 2.pdf',
      'Plan copy 3.pdf',
      'Plan copy.pdf',
      'Plan.pdf',
      'sub',
      'sub copy',
    ]);
    expect(await readFile(join(root, 'sub copy', 'x'), 'utf8')).toBe('sub/x');
  });

  it('copies a file that another program is writing once it is complete', async () => {
    const drawing = join(folder, 'Export.ifc');
    const writeParts = async () => {
      for (const part of 'abcdefgh') {
        await appendFile(drawing, part);
        await pause(200);
      }
    };
    const writing = writeParts();
    await vi.waitFor(() => access(drawing));
    expect(await bring('copy', '', drawing)).toMatchObject({ failed: [] });
    expect(await readFile(join(root, 'Export.ifc'), 'utf8')).toBe('abcdefgh');
    await writing;
  });

  it('keeps the dates of copied files and folders', async () => {
    await write('scans/north/1.las');
    const names = ['scans/north/1.las', 'scans/north', 'scans'];
    for (const [index, name] of names.entries()) await utimes(join(root, name), 0, 1000 * (index + 1));
    await bring('copy', '', join(root, 'scans'), join(root, names[0] ?? ''));
    const copies = ['scans copy/north/1.las', 'scans copy/north', 'scans copy', '1.las'];
    const dates = await Promise.all(copies.map(async (name) => (await stat(join(root, name))).mtimeMs / 1e6));
    expect(dates).toEqual([1, 2, 3, 1]);
  });

  it('copies files of the same name at the same time', async () => {
    await write('north/Model.ifc', 'south/Model.ifc', 'all/x');
    const copies = ['north', 'south'].map((side) => bring('copy', 'all', join(root, side, 'Model.ifc')));
    expect(await Promise.all(copies)).toMatchObject([{ failed: [] }, { failed: [] }]);
    expect((await readdir(join(root, 'all'))).sort()).toEqual(['Model copy.ifc', 'Model.ifc', 'x']);
  });

  posixTest('leaves no incomplete copies if copying fails', async () => {
    await write('scans/1.las');
    const scan = join(folder, 'scan');
    await mkdir(scan);
    await writeFile(join(scan, 'a'), '');
    // A socket can't be copied, which has the same effect as a full disk.
    const socket = createServer().listen(join(scan, 'b'));
    expect(await bring('copy', 'scans', scan)).toMatchObject({ imported: [], failed: [{ path: scan }] });
    socket.close();
    expect(await readdir(join(root, 'scans'))).toEqual(['1.las']);
  });

  // Other systems don't allow such names.
  it.skipIf(process.platform !== 'linux')(
    'lists names from old servers, but copies no folder without them',
    async () => {
      await write('scans/1.las');
      await writeFile(Buffer.from(`${join(root, 'scans')}/T\xfcren.las`, 'latin1'), '');
      const scans = join(root, 'scans');
      expect(await explorer.readFolder(PAGE, scans)).toMatchObject({ entries: { length: 2 } });
      const failed = [{ message: expect.stringContaining('"T\ufffdren.las"') }];
      expect(await bring('copy', '', scans)).toMatchObject({ imported: [], failed });
      expect(await readdir(root)).toEqual(['scans']);
    },
  );

  it('copies from anywhere, but moves only inside the root', async () => {
    const outside = join(folder, 'o.txt');
    await writeFile(outside, 'o');
    expect(await bring('move', '', outside)).toMatchObject({
      imported: [],
      failed: [{ code: 'outside_root' }],
    });
    expect(await bring('copy', '', outside, 'o.txt')).toMatchObject({
      imported: [{ from: outside, to: join(root, 'o.txt') }],
      failed: [{ path: 'o.txt', message: 'The path must be absolute.' }],
    });
    await access(outside);
  });

  it('doesn’t move an item over another one, into itself, or to its current folder', async () => {
    await write('a/x', 'b/a/y', 'c.txt');
    const a = join(root, 'a');
    expect(await bring('move', 'b', a)).toMatchObject({
      failed: [{ code: 'exists', message: '"a" already exists in "b".' }],
    });
    expect(await bring('move', 'b/a', join(root, 'b'))).toMatchObject({
      failed: [{ code: 'invalid_name', message: '"b" cannot be moved into itself.' }],
    });
    expect(await bring('copy', 'b/a', join(root, 'b'))).toMatchObject({
      failed: [{ message: '"b" cannot be copied into itself.' }],
    });
    expect(await bring('move', '', a)).toEqual({ ok: true, imported: [], failed: [] });
    expect(await bring('move', 'a', join(root, 'c.txt'))).toMatchObject({
      imported: [{ to: join(a, 'c.txt') }],
    });
  });
});

it('reports changes to the page that opened the root, and closes the root with the page', async () => {
  const shell = new ScriptedShell();
  const page = openPage({ explorer }, shell);
  expect(await page.request('dolva:explorer:open-root', root)).toMatchObject({ ok: true });
  expect(await page.request('dolva:explorer:read-dir', root)).toMatchObject({ ok: true });
  await write('new.txt');
  await vi.waitFor(() => expect(page.pushed.at(-1)).toMatchObject(['EXPLORER_CHANGED', { root }]));
  shell.opened[0]?.destroy();
  expect(await explorer.readFolder(page.id, root)).toMatchObject({ ok: false });
});

it('reports changes of an open file outside the root, but not of other files beside it', async () => {
  const outside = join(folder, 'report.txt');
  await writeFile(outside, 'first');
  const files: string[] = [];
  await explorer.openRoot(PAGE, root, (change) => files.push(...change.files));
  await explorer.followFiles(PAGE, [outside, join(folder, 'missing', 'plan.pdf')]);
  await writeFile(join(folder, 'other.txt'), '');
  await writeFile(join(folder, 'report.new'), 'second');
  await rename(join(folder, 'report.new'), outside);
  await vi.waitFor(() => expect(files).toContain(outside));
  expect(new Set(files)).toEqual(new Set([outside]));
  files.length = 0;
  await explorer.followFiles(PAGE, []);
  await writeFile(outside, 'third');
  await new Promise((wait) => setTimeout(wait, 400));
  expect(files).toEqual([]);
});

posixTest('an open file outside the root is still followed after its folder was replaced', async () => {
  const results = join(folder, 'results');
  const report = join(results, 'report.txt');
  const replace = async () => {
    await rm(results, { recursive: true, force: true });
    await mkdir(results);
    await writeFile(report, '');
  };
  await replace();
  const files: string[] = [];
  await explorer.openRoot(PAGE, root, (change) => files.push(...change.files));
  await explorer.followFiles(PAGE, [report]);
  await replace();
  await vi.waitFor(() => expect(files).toContain(report));
  files.length = 0;
  await vi.waitFor(async () => {
    await writeFile(report, 'next');
    expect(files).toContain(report);
  });
});

// Other systems can watch a whole tree, so they have no limit.
it.runIf(process.platform === 'linux')(
  'reports changes of an open file even if there are too many folders to watch',
  async () => {
    const deep = join(root, 'zz/deep/plan.pdf');
    await write('zz/deep/plan.pdf');
    const many = Array.from({ length: 10_050 }, (_, index) => join(root, `a${index}`));
    await Promise.all(many.map((path) => mkdir(path)));
    vi.spyOn(console, 'warn').mockImplementation(() => {});
    const files: string[] = [];
    await explorer.followFiles(PAGE, [deep]);
    await explorer.openRoot(PAGE, root, (change) => files.push(...change.files));
    await vi.waitFor(() => expect(console.warn).toHaveBeenCalled(), 10_000);
    await writeFile(deep, 'changed');
    await vi.waitFor(() => expect(files).toContain(deep));
  },
);
