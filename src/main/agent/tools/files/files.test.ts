import {
  existsSync,
  mkdirSync,
  readFileSync,
  symlinkSync,
  truncateSync,
  utimesSync,
  writeFileSync,
} from 'node:fs';
import { join, relative, sep } from 'node:path';
import { read } from '@e965/xlsx';
import { beforeAll, expect, test } from 'vitest';
import { isUnderWine, posixTest } from '../../../../shell/testing/systems';
import { buildWorker } from '../../../workers/testing/buildWorker';
import { openAgent } from '../../testing/openAgent';
import { plainPaths } from '../../testing/plainPaths';
import { writeOldFile } from '../../testing/writeOldFile';
import { searchFiles } from './search/searchFiles';
import { createSearchFilesTool } from './search/searchFilesTool';

function openFolder(files: Readonly<Record<string, string | Buffer>>) {
  const { call, agent, window, home } = openAgent();
  const folder = join(home, 'project');
  for (const [name, content] of Object.entries(files)) {
    mkdirSync(join(folder, name, '..'), { recursive: true });
    writeOldFile(join(folder, name), content);
  }
  /** Returns the tool's output or error message, with paths relative to the folder. */
  const use = async (name: string, args: object) => {
    const answer = await call('function', { name, arguments: args }, { roots: [folder] });
    const result = answer.ok ? (answer.result as { output: unknown }).output : answer.error.message;
    return plainPaths(result, folder + sep, '');
  };
  const names = (output: { entries: { path: string }[] }) => output.entries.map(({ path }) => path);
  return { use, names, folder, agent, window };
}

test('lists folders up to the requested depth', async () => {
  const { use, names, folder } = openFolder({
    'b.IFC': 'ISO',
    'a/1/x.txt': '',
    'a/2.txt': '',
    '.env.example': '',
    '.git/config': '',
    '.notes/x.md': '',
    'node_modules/x.js': '',
  });
  if (process.platform !== 'win32') symlinkSync(join(folder, 'b.IFC'), join(folder, 'link.ifc'));
  const modified = expect.stringMatching(/^\d{4}-\d\d-\d\dT.*Z$/);
  expect(await use('list_dir', { path: '.' })).toEqual({
    entries: [
      { path: '.env.example', kind: 'file', size: 0, ext: 'example', modified },
      { path: 'a', kind: 'folder', size: 0, ext: '' },
      { path: 'b.IFC', kind: 'file', size: 3, ext: 'ifc', modified },
    ],
    truncated: false,
  });
  expect(names(await use('list_dir', { path: '.', depth: 2 }))).toEqual([
    '.env.example',
    'a',
    'a/1',
    'a/2.txt',
    'b.IFC',
  ]);
  expect(names(await use('list_dir', { path: '.', depth: 9, include_hidden: 'yes' }))).toEqual([
    '.env.example',
    '.notes',
    '.notes/x.md',
    'a',
    'a/1',
    'a/1/x.txt',
    'a/2.txt',
    'b.IFC',
  ]);
  expect(names(await use('list_dir', { path: '.', depth: 0 }))).toEqual([]);
  expect(names(await use('list_dir', { path: '.', name: 'B.' }))).toEqual(['b.IFC']);
  expect(names(await use('list_dir', { path: '.', name: '2', depth: 1 }))).toEqual(['a/2.txt']);
  for (const name of ['a/2.txt', '2*.txt ']) {
    expect(names(await use('list_dir', { path: '.', name }))).toEqual(['a/2.txt']);
  }
  expect(names(await use('list_dir', { path: 'b.IFC' }))).toEqual(['b.IFC']);
  expect(await use('list_dir', { path: 'none' })).toBe('list_dir: path does not exist: none');
});

posixTest('lists a project folder whose name ends with a blank', async () => {
  const { call, home } = openAgent();
  const path = join(home, 'Harbour House ');
  mkdirSync(path);
  const list = { name: 'list_dir', arguments: { path } };
  expect(await call('function', list, { roots: [path] })).toMatchObject({ ok: true });
});

// Wine reads the whole folder for each new file, so this would take too long.
test.skipIf(isUnderWine)(
  'lists at most 2,000 entries, and finds a file behind them by its name',
  async () => {
    const numbers = Array.from({ length: 2001 }, (_, number) => [`a/plan ${number}.txt`, '']);
    const { use } = openFolder({ ...Object.fromEntries(numbers), 'z/House.ifc': '', 'z/Plan.pdf': '' });
    const { entries, truncated } = await use('list_dir', { path: '.', depth: 9 });
    expect([entries.length, truncated]).toEqual([2000, true]);
    // A full folder doesn't hide those beside it.
    expect([entries[0].path, entries.at(-1).path]).toEqual(['a', 'z']);
    expect(await use('list_dir', { path: '.', name: 'house' })).toMatchObject({
      entries: [{ path: 'z/House.ifc' }],
      truncated: false,
    });
    const plans = await use('list_dir', { path: '.', name: 'plan' });
    expect([plans.entries.length, plans.entries[0].path, plans.truncated]).toEqual([
      2000,
      'z/Plan.pdf',
      true,
    ]);
  },
);

const LINES = Array.from({ length: 12 }, (_, at) => `line ${at + 1}`);

test.each<[content: string | Buffer, args: object, output: object]>([
  [LINES.join('\n'), { offset: 10, limit: 5 }, { content: 'line 11\nline 12', total_lines: 12 }],
  [LINES.join('\n'), { limit: 2 }, { content: 'line 1\nline 2', total_lines: 12, truncated: true }],
  ['a\rb\r\nc\n', {}, { content: 'a\nb\nc', total_lines: 3 }],
  ['\uFEFFKüche', {}, { content: 'Küche', total_lines: 1 }],
  [Buffer.from('K\xfcche \x80 5', 'latin1'), {}, { content: 'Küche € 5', total_lines: 1 }],
  ['', {}, { content: '', total_lines: 0 }],
])('reads %j with %j', async (content, args, output) => {
  const { use } = openFolder({ 'a.txt': content });
  expect(await use('read_file', { path: 'a.txt', ...args })).toEqual({
    truncated: false,
    version: expect.any(String),
    ...output,
  });
});

test('reads the beginning of a large file without cutting a character', async () => {
  const { use } = openFolder({ 'a.txt': `x${'ü'.repeat(700_000)}` });
  const { content, ...about } = await use('read_file', { path: 'a.txt' });
  expect(content).toBe(`x${'ü'.repeat(524_287)}`);
  expect(about).toEqual({
    total_lines: 1,
    truncated: true,
    version: expect.any(String),
    note: 'Only the first 1024 KB of this 1367 KB file were read',
  });
});

test('leaves out the last row of a large file if only a part of it was read', async () => {
  const { use } = openFolder({ 'a.txt': 'D-01;oak\n'.repeat(200_000) });
  const { content } = await use('read_file', { path: 'a.txt', offset: 116_000, limit: 20_000 });
  expect(content).toMatch(/^(D-01;oak\n)+D-01;oak$/);
});

test('says that another program may still be writing a file', async () => {
  const { use, folder } = openFolder({ 'a.txt': '' });
  writeFileSync(join(folder, 'a.txt'), 'half a li');
  const note = expect.stringMatching(/^Another program has just changed this file/);
  expect(await use('read_file', { path: 'a.txt' })).toMatchObject({ content: 'half a li', note });
  // The clock of the computer that wrote the file may be wrong.
  const tomorrow = Date.now() / 1000 + 86_400;
  utimesSync(join(folder, 'a.txt'), tomorrow, tomorrow);
  expect(await use('read_file', { path: 'a.txt' })).not.toHaveProperty('note');
});

test.each([
  ['none.txt', 'file does not exist: none.txt'],
  ['plans', 'path is a directory (use list_dir): plans'],
  ['plans/a.dwg', 'binary file (contains NUL bytes), only text files can be read: plans/a.dwg'],
])('does not read %s', async (path, message) => {
  const { use } = openFolder({ 'plans/a.dwg': 'AC1032\0' });
  expect(await use('read_file', { path })).toBe(`read_file: ${message}`);
});

test('finds lines in text files, sorted by file name', () => {
  const { folder } = openFolder({
    'b.txt': 'oak\nFire door\r\nfire door',
    'a/2.csv': 'fire door',
    'a/1.log': 'fire\0 door',
    'plan.pdf': 'fire door',
    'data.xyz': 'fire door\0',
    'note.xyz': `fire door${'!'.repeat(500)}`,
    '.hidden.txt': 'fire door',
    'out/x.txt': 'fire door',
    'Library/x.txt': 'fire door',
    'script/package.json': '',
    'script/out/x.txt': 'fire door',
    'long.txt': `${'!'.repeat(2000)}fire door${'!'.repeat(2000)}`,
    'large.txt': 'fire door',
    'old.txt': Buffer.from('T\xfcr: fire door', 'latin1'),
    'House.ifc': "#1=IFCSPACE('B\\X2\\00FC\\X0\\ro')",
  });
  truncateSync(join(folder, 'large.txt'), 5 * 1024 * 1024 + 1);
  const search = (pattern: string, glob: string | null = null, maxResults = 200) => {
    const { matches, ...rest } = searchFiles({ root: folder, pattern, glob, maxResults, timeMs: 10_000 });
    const found = matches.map(
      ({ path, line, text }) => `${relative(folder, path).replaceAll(sep, '/')}:${line}:${text}`,
    );
    return { found, ...rest };
  };
  const outOfTime = { root: folder, pattern: 'oak', glob: null, maxResults: 9, timeMs: -1 };
  expect(searchFiles(outOfTime)).toMatchObject({ truncated: true, note: expect.stringMatching(/^Not all/) });
  expect(search('fire.? door')).toEqual({
    found: [
      'a/1.log:1:fire\0 door',
      'a/2.csv:1:fire door',
      'b.txt:2:Fire door',
      'b.txt:3:fire door',
      'Library/x.txt:1:fire door',
      `long.txt:1:…${'!'.repeat(250)}fire door${'!'.repeat(241)}…`,
      `note.xyz:1:fire door${'!'.repeat(491)}…`,
      'old.txt:1:Tür: fire door',
      'out/x.txt:1:fire door',
    ],
    truncated: false,
    files_scanned: 10,
    files_left_out: 2,
    files_too_large: [join(folder, 'large.txt')],
  });
  expect(search('Büro').found).toEqual(["House.ifc:1:#1=IFCSPACE('Büro')"]);
  expect(search('B\\\\X2').found).toHaveLength(1);
  expect(search('door', '*.{csv,log}').found).toHaveLength(2);
  expect(search('door', 'a/**/*.csv').found).toHaveLength(1);
  expect(search('door', null, 4)).toMatchObject({ truncated: true, files_scanned: 3 });
  expect(search('fire (door')).toMatchObject({ found: [], searched_as_plain_text: true });
});

let program: URL;
beforeAll(async () => {
  program = await buildWorker(new URL('./search/searchThread.ts', import.meta.url));
});

test('a search doesn’t block other work and ends with its run', async () => {
  const { agent, window, folder } = openFolder({ 'a.txt': `oak\n${'a'.repeat(50)}!` });
  const search = (pattern: string, run_id: string, stuckMs?: number) => {
    const context = { project_id: null, roots: [folder], run_id, chat_id: 'chat' };
    const tool = createSearchFilesTool(program, stuckMs);
    return tool({ root: folder, pattern }, { id: 'call', context, window }, agent.services);
  };
  expect(await search('OAK', 'run')).toMatchObject({ output: { matches: [{ line: 1, text: 'oak' }] } });

  // This pattern needs exponential time on the text.
  const endless = '^(a+)+$';
  await expect(search(endless, 'run', 200)).rejects.toThrow('this pattern takes too long');
  const stopped = search(endless, 'stopped');
  agent.cancelRunChildren('stopped');
  await expect(stopped).rejects.toThrow('The run was stopped.');
  await expect(search('[', 'run')).resolves.toMatchObject({ output: { matches: [] } });
});

test('a table with a text that is too long for Excel is refused', async () => {
  const { use, folder } = openFolder({ 'a.txt': '' });
  const rows = [['Ids'], ['x'.repeat(32_768)]];
  expect(await use('save_table', { path: 'Doors.xlsx', rows })).toContain('a cell in row 2 has more than');
  expect(existsSync(join(folder, 'Doors.xlsx'))).toBe(false);
});

test('a saved table is only replaced as long as nobody else has changed it', async () => {
  const { use, folder } = openFolder({ 'a.txt': '' });
  const path = join(folder, 'Doors.xlsx');
  const save = (replaces?: string) => use('save_table', { path, rows: [['Door']], replaces });
  const { version } = await save();
  const again = await save(version);
  expect(again).toMatchObject({ version: expect.any(String), former: expect.stringContaining('replaced') });
  writeFileSync(path, 'changed in Excel');
  expect(await save(again.version)).toContain('already exists and was kept');
  expect(readFileSync(path, 'utf8')).toBe('changed in Excel');
});

test('the columns of a saved table are as wide as their texts', async () => {
  const { use, folder } = openFolder({ 'a.txt': '' });
  const rows = [['Room', 'Area'], ['Kitchen with larder', 12.5], ['x'.repeat(500)]];
  expect(await use('save_table', { path: 'Rooms.xlsx', rows })).toMatchObject({ rows: 3 });
  const { Sheets } = read(readFileSync(join(folder, 'Rooms.xlsx')), { cellStyles: true });
  expect(Sheets.Sheet1).toMatchObject({
    A2: { v: 'Kitchen with larder' },
    B2: { v: 12.5 },
    '!cols': [{ width: 60 }, { width: 9 }],
  });
});

test('the dates of a saved table are dates for Excel, which can calculate with them', async () => {
  const { use, folder } = openFolder({ 'a.txt': '' });
  const rows = [['Handover', '2023-03-15', 'by 2023-03-15', '2023-02-31', '1900-02-28', '1900-03-01']];
  await use('save_table', { path: 'Dates.xlsx', rows });
  const { Sheets } = read(readFileSync(join(folder, 'Dates.xlsx')), { cellNF: true, cellDates: false });
  const date = { t: 'n', z: 'm/d/yy' };
  const text = { t: 's' };
  expect(Sheets.Sheet1).toMatchObject({
    A1: text,
    B1: { ...date, v: 45_000 },
    C1: text,
    D1: text,
    E1: text,
    F1: { ...date, v: 61 },
  });
});
