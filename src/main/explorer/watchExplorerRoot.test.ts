import { renameSync, writeFileSync } from 'node:fs';
import { mkdir, mkdtemp, realpath, rename, rm, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, it as always, beforeEach, expect, vi } from 'vitest';
import type { ExplorerChange } from '../../shared/records/files';
import { isUnderWine } from '../../shell/testing/systems';
import type { TreeWatch } from '../files/treeWatch';
import { watchExplorerRoot } from './watchExplorerRoot';

// Wine reports no changes below the top folder.
const it = always.skipIf(isUnderWine);

let root: string;
let watch: TreeWatch | null;
let changes: ExplorerChange[];

beforeEach(async () => {
  root = await realpath(await mkdtemp(join(tmpdir(), 'dolva-watch-')));
  await mkdir(join(root, 'old/deep'), { recursive: true });
  await mkdir(join(root, '.git'));
  changes = [];
  watch = await watchExplorerRoot(process.platform, { root, realRoot: root }, (change) =>
    changes.push(change),
  );
  await watch?.cover('old/deep');
});

afterEach(async () => {
  watch?.stop();
  await rm(root, { recursive: true, force: true, maxRetries: 10 });
});

const pause = (ms: number) => new Promise((resolve) => setTimeout(resolve, ms));
const firstChange = () => vi.waitFor(() => expect(changes).not.toEqual([]));

/** Makes a change, and waits until the file is reported. Earlier reports are ignored. */
async function expectReport(path: string, change: () => Promise<unknown>): Promise<void> {
  changes.length = 0;
  await change();
  await vi.waitFor(() => expect(changes.flatMap(({ files }) => files)).toContain(join(root, path)));
}

it('watches new and moved folders', async () => {
  const write = (path: string) => () => writeFile(join(root, path), '');
  await expectReport('old/deep/a', write('old/deep/a'));
  await expectReport('new/inner/b', async () => {
    // The folders and the file are created immediately after each other, so that the file exists before its
    // folder is watched.
    await mkdir(join(root, 'new/inner'), { recursive: true });
    await write('new/inner/b')();
  });
  await expectReport('new/inner/c', write('new/inner/c'));
  await expectReport('moved', () => rename(join(root, 'new'), join(root, 'moved')));
  await expectReport('moved/inner/d', write('moved/inner/d'));
  expect(changes.flatMap(({ dirs }) => dirs)).not.toContain(join(root, 'new/inner'));
});

it('reports a burst of changes once, without ignored files', async () => {
  for (const path of ['a', '.git/index', 'old/b', 'save.tmp']) writeFileSync(join(root, path), '');
  await firstChange();
  await pause(300);
  expect(changes).toEqual([
    { root, dirs: [root, join(root, 'old')], files: [join(root, 'a'), join(root, 'old/b')], overflow: false },
  ]);
});

it('reports that a temporary file is gone, because it may be listed', async () => {
  writeFileSync(join(root, '~WRL0002.tmp'), '');
  await pause(300);
  expect(changes).toEqual([]);
  await expectReport('~WRL0002.tmp', () => rm(join(root, '~WRL0002.tmp')));
});

it('watches the folder that takes the place of the root', async () => {
  const backup = `${root}-backup`;
  await mkdir(backup);
  renameSync(root, `${root}-old`);
  renameSync(backup, root);
  await vi.waitFor(() => expect(changes).toContainEqual({ root, dirs: [], files: [], overflow: true }));
  await expectReport('a', () => writeFile(join(root, 'a'), ''));
  await rm(`${root}-old`, { recursive: true });
});

it('reports an overflow instead of lists after too many changes', async () => {
  for (let index = 0; index < 2100; index++) writeFileSync(join(root, `f${index}`), '');
  await firstChange();
  expect(changes[0]).toEqual({ root, dirs: [], files: [], overflow: true });
});

it('reports once that the root is missing', async () => {
  await rm(root, { recursive: true });
  await vi.waitFor(() => expect(changes.at(-1)).toMatchObject({ rootMissing: true }));
  const reports = changes.length;
  await mkdir(root);
  await writeFile(join(root, 'a'), '');
  await pause(300);
  expect(changes).toHaveLength(reports);
});
