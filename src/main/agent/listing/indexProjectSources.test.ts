import { mkdirSync, symlinkSync, truncateSync, writeFileSync } from 'node:fs';
import { join, relative, resolve, sep } from 'node:path';
import { setTimeout as wait } from 'node:timers/promises';
import { expect, test } from 'vitest';
import { textOr } from '../../../shared/read';
import { hasLinks } from '../../../shell/testing/systems';
import { temporaryFolder } from '../testing/temporaryFolder';
import { leftOutFolders, manifestEntryCost } from './fileRules';
import { indexProjectSources } from './indexProjectSources';
import { OrderedApplyQueue } from './OrderedApplyQueue';

function project(files: Readonly<Record<string, string | number>>) {
  const folder = temporaryFolder();
  for (const [name, content] of Object.entries(files)) {
    mkdirSync(join(folder, name, '..'), { recursive: true });
    writeFileSync(join(folder, name), textOr(content, ''));
    if (typeof content === 'number') truncateSync(join(folder, name), content);
  }
  const list = async (limits = {}) => {
    const { entries, ...rest } = await indexProjectSources({
      sources: [{ path: folder, kind: 'folder' }],
      ...limits,
    });
    return {
      ...rest,
      entries,
      names: entries.map(({ path }) => relative(folder, path).replaceAll(sep, '/')),
    };
  };
  return { folder, list };
}

const LARGE = 60 * 1024 * 1024;

test('lists folders and files in natural order', async () => {
  const { folder, list } = project({
    'a.txt': 'first',
    'B.md': '# B',
    'b/c.IFC': 'ISO-10303-21;',
    '.hidden': 'x',
    '.env.example': 'KEY=',
    'node_modules/x/index.js': 'x',
    'film.mp4': LARGE,
    'build.log': LARGE,
    'binary.txt': 'a\0b',
  });
  if (hasLinks) symlinkSync(join(folder, 'a.txt'), join(folder, 'link.txt'));
  const { names, entries, skipped, truncated } = await list();
  expect(names).toEqual(['', '.env.example', 'a.txt', 'b', 'b/c.IFC', 'B.md', 'binary.txt', 'build.log']);
  expect({ skipped, truncated }).toEqual({ skipped: hasLinks ? 4 : 3, truncated: false });
  expect(entries[2]).toEqual({
    path: join(folder, 'a.txt'),
    kind: 'file',
    size: 5,
    ext: 'txt',
    preview: 'first',
  });
  expect(entries[4]).toMatchObject({ ext: 'ifc', preview: 'ISO-10303-21;' });
  // `.env.example` may contain keys, and the last two files contain zero bytes, which no text does.
  for (const entry of [entries[1], ...entries.slice(6)]) expect(entry).not.toHaveProperty('preview');
});

test('leaves out the data of programs in the home folder, such as the sign-in', () => {
  const home = resolve('/', 'home', 'ada');
  const isLeftOut = leftOutFolders(home, [], home, join(home, 'dolva-data'));
  expect(['AppData', 'Library', 'dolva-data', 'Plans'].filter(isLeftOut)).toEqual([
    'AppData',
    'Library',
    'dolva-data',
  ]);
});

test('a preview is short and never ends with half a character', async () => {
  const { list } = project({ a: `x${'😀'.repeat(3000)}` });
  const { entries } = await list();
  expect(entries[1]?.preview).toBe(`x${'😀'.repeat(999)}`);
});

test('stops at its limits', async () => {
  const { list } = project({ 1: 'a', 2: 'b', 3: 'c', 4: 'd', 5: 'e' });
  expect(await list({ max_entries: 3 })).toMatchObject({ names: ['', '1', '2'], truncated: true });
  const { entries } = await list();
  const room = JSON.stringify(entries.slice(0, 4)).length + 1;
  expect(await list({ max_bytes: room })).toMatchObject({ names: ['', '1', '2', '3'], truncated: true });
  expect(await list({ max_bytes: room - 1 })).toMatchObject({ names: ['', '1', '2'], truncated: true });
  expect(manifestEntryCost({ path: 'a"', kind: 'file', size: 1, ext: '' })).toBe(
    manifestEntryCost({ path: 'ab', kind: 'file', size: 1, ext: '' }) + 1,
  );
});

test('counts items that can’t be read', async () => {
  const path = join(temporaryFolder(), 'gone');
  const sources = [
    { path, kind: 'folder' },
    { path, kind: 'file' },
  ];
  expect(await indexProjectSources({ sources })).toMatchObject({ entries: [{ path }], skipped: 2 });
});

test('results are applied in order, and a failed result doesn’t stop the others', async () => {
  const applied: unknown[] = [];
  const queue = new OrderedApplyQueue<number>(
    (value) => void applied.push(value),
    (error) => applied.push(error),
  );
  queue.add(wait(20, 1));
  queue.add(Promise.reject('broken'));
  queue.add(wait(1, 3));
  await queue.drain();
  expect(applied).toEqual([1, 'broken', 3]);
});
