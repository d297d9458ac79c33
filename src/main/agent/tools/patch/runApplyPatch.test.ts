import {
  appendFileSync,
  chmodSync,
  lstatSync,
  mkdirSync,
  readdirSync,
  readFileSync,
  rmSync,
  statSync,
  symlinkSync,
  truncateSync,
  writeFileSync,
} from 'node:fs';
import { join, relative, sep } from 'node:path';
import { setTimeout as wait } from 'node:timers/promises';
import { expect, test, vi } from 'vitest';
import { NO_FILE, type PatchResult } from '../../../../shared/records/fileTools';
import { hasLinks, posixTest } from '../../../../shell/testing/systems';
import { versionOf } from '../../../files/fileVersion';
import { chunksOf, openAgent } from '../../testing/openAgent';
import { writeOldFile } from '../../testing/writeOldFile';
import { updateFileOp } from './fileOps';

const MIB = 1024 * 1024;

function openProject() {
  const { agent, call, home, window } = openAgent();
  const folder = join(home, 'project');
  mkdirSync(join(folder, 'plans'), { recursive: true });
  writeOldFile(join(folder, 'doors.csv'), 'D-01\nD-02\n');
  writeFileSync(join(home, 'secret.txt'), 'secret\n');
  const apply = (operation: object) => call('apply_patch_call', { operation }, { roots: [folder] });
  /** Returns the status and output of a patch, or the code and message of the error. */
  const patch = async (type: string, path: unknown, diff?: string) => {
    const answer = await apply({ type, path, diff });
    if (!answer.ok) return `${answer.error.code}: ${answer.error.message}`;
    const { status, output } = answer.result as PatchResult;
    return `${status}: ${output.replace(/\. The former file is in .+/, '')}`.replaceAll(sep, '/');
  };
  const at = (name: string) => join(folder, name);
  const read = (name: string) => readFileSync(at(name), 'latin1');
  const shown = () => chunksOf(window).map(({ data }) => data.replaceAll(sep, '/'));
  return { agent, call, apply, patch, at, read, shown, folder, home };
}

test('creates, changes, moves and deletes files, and shows this to the user', async () => {
  const { patch, at, read, shown, folder } = openProject();
  expect(await patch('create_file', ' lists/wood.txt ', '+oak\n+pine\n')).toBe(
    'completed: Created lists/wood.txt (+2)',
  );
  expect(read('lists/wood.txt')).toBe('oak\npine\n');
  expect(await patch('create_file', at('lists/wood.txt'), 'beech')).toBe(
    'completed: Created lists/wood.txt (+1)',
  );
  expect(read('lists/wood.txt')).toBe('beech');
  expect(await patch('create_file', 'empty.txt')).toBe('completed: Created empty.txt (+0)');
  expect(read('empty.txt')).toBe('');

  expect(await patch('update_file', 'doors.csv', ' D-01\n-D-02\n+D-03\n+D-04')).toBe(
    'completed: Updated doors.csv (+2 −1)',
  );
  const moved = await patch('update_file', 'doors.csv', '*** Move to: lists/doors.csv\n-D-04');
  expect(moved).toBe('completed: Updated doors.csv → lists/doors.csv (+0 −1)');
  expect(read('lists/doors.csv')).toBe('D-01\nD-03\n');
  expect(await patch('delete_file', 'lists/wood.txt')).toBe('completed: Deleted lists/wood.txt');

  expect(readdirSync(folder, { recursive: true }).sort()).toEqual([
    'empty.txt',
    'lists',
    join('lists', 'doors.csv'),
    'plans',
  ]);
  expect(await patch('delete_file', 'lists/wood.txt')).toBe('failed: File not found: lists/wood.txt');
  const lines = /✎ Deleted lists\/wood.txt.*\r\n✖ File not found: lists\/wood.txt\r\n/;
  await vi.waitFor(() => expect(shown().join('')).toMatch(lines));
});

posixTest('a changed file keeps its encoding, its permissions and the link that leads to it', async () => {
  const { patch, at, read } = openProject();
  writeOldFile(at('plans/rooms.txt'), 'K\xfcche \x80 12\r\nBad\r\n', 'latin1');
  writeOldFile(at('marked.txt'), '\uFEFFold\n');
  chmodSync(at('plans/rooms.txt'), 0o640);
  symlinkSync(at('plans/rooms.txt'), at('rooms.txt'));

  expect(await patch('update_file', 'rooms.txt', ' Küche € 12\n-Bad\n+Bäder')).toMatch(/^completed/);
  expect(read('plans/rooms.txt')).toBe('K\xfcche \x80 12\r\nB\xe4der\r\n');
  expect(statSync(at('plans/rooms.txt')).mode & 0o777).toBe(0o640);
  expect(lstatSync(at('rooms.txt')).isSymbolicLink()).toBe(true);

  expect(await patch('update_file', 'rooms.txt', '+日本')).toBe(
    'failed: update_file rooms.txt failed: the file is written in Windows-1252, which has no “日”',
  );
  expect(read('plans/rooms.txt')).toContain('B\xe4der');
  await patch('update_file', 'marked.txt', '-old\n+new');
  expect(readFileSync(at('marked.txt'), 'utf8')).toBe('\uFEFFnew\n');
  expect(readdirSync(at('plans'))).toEqual(['rooms.txt']);
});

type Refusal = [type: string, path: unknown, diff: string | undefined, answer: string];
const LINK_OUTSIDE: Refusal[] = [['update_file', 'link.txt', '+x', 'path_not_allowed: Path is outside']];

test.each<Refusal>([
  ['create_file', ' ', '+x', 'exec_failed: apply_patch operation without a path'],
  ['copy_file', 'doors.csv', '+x', 'exec_failed: Unknown apply_patch operation type: copy_file'],
  ['create_file', 'doors.csv', undefined, 'failed: create_file for doors.csv without a diff'],
  ['create_file', 'plans', '+x', 'failed: Cannot create plans: a directory exists at that path'],
  ['update_file', 'doors.csv', undefined, 'failed: update_file for doors.csv without a diff'],
  ['update_file', 'none.csv', '+x', 'failed: File not found: none.csv'],
  ['update_file', 'plans', '+x', 'failed: Cannot update plans: it is a directory'],
  ['update_file', 'large.txt', '+x', 'failed: Refusing to patch large.txt: file larger than 20 MB'],
  ['update_file', 'house.dwg', '+x', 'failed: Refusing to patch house.dwg: binary file'],
  ['delete_file', 'plans', undefined, 'failed: Cannot delete plans: it is a directory'],
  [
    'update_file',
    'doors.csv',
    '*** Move to: house.dwg\n+x',
    'failed: Cannot move doors.csv to house.dwg: it exists already',
  ],
  ['update_file', 'doors.csv', '*** Move to: ../doors.csv\n+x', 'path_not_allowed: Path is outside'],
  ...(hasLinks ? LINK_OUTSIDE : []),
  ['delete_file', '../secret.txt', undefined, 'path_not_allowed: Path is outside'],
])('%s of %j with %j is refused and changes nothing', async (type, path, diff, answer) => {
  const { patch, at, read, home, folder } = openProject();
  writeFileSync(at('house.dwg'), 'AC1032\0');
  writeFileSync(at('large.txt'), '');
  truncateSync(at('large.txt'), 20 * MIB + 1);
  if (hasLinks) symlinkSync(join(home, 'secret.txt'), at('link.txt'));
  else writeFileSync(at('link.txt'), 'secret\n');
  expect((await patch(type, path, diff)).slice(0, answer.length)).toBe(answer);
  expect([read('doors.csv'), read('house.dwg'), read('link.txt')]).toEqual([
    'D-01\nD-02\n',
    'AC1032\0',
    'secret\n',
  ]);
  expect(readdirSync(folder)).toHaveLength(5);
});

test('the case of a file name can be changed, also on disks that ignore it', async () => {
  const { patch, read, folder } = openProject();
  const diff = '*** Move to: Doors.csv\n+D-03\n*** End of File';
  expect(await patch('update_file', 'doors.csv', diff)).toContain('Doors.csv');
  expect(readdirSync(folder).filter((name) => /doors/i.test(name))).toEqual(['Doors.csv']);
  expect(read('Doors.csv')).toBe('D-01\nD-02\nD-03\n');
});

test('simultaneous patches to the same file are all applied', async () => {
  const { patch, read } = openProject();
  const numbers = Array.from({ length: 10 }, (_, number) => `N-${number}`);
  await Promise.all(
    numbers.map((number) => patch('update_file', 'doors.csv', `+${number}\n*** End of File`)),
  );
  expect(read('doors.csv').trim().split('\n').sort()).toEqual(['D-01', 'D-02', ...numbers]);
});

test('a file that was changed since the agent has seen it stays unchanged', async () => {
  const { at, read, apply } = openProject();
  const replace = (version: string) =>
    apply({ type: 'create_file', path: 'doors.csv', diff: '+D-00', version });
  const refused = (reason: string) => ({
    result: { status: 'failed', output: expect.stringContaining(`was ${reason} in the meantime`) },
  });
  const seen = versionOf(statSync(at('doors.csv')));
  writeOldFile(at('doors.csv'), 'D-77, by hand\n');
  expect(await replace(seen)).toMatchObject(refused('changed'));
  expect(await replace(NO_FILE)).toMatchObject(refused('created'));

  // Even if it is saved while the patch is being applied.
  const file = { path: at('doors.csv'), label: 'doors.csv' };
  const saved = updateFileOp({
    file,
    diff: '*** Move to: doors.csv\n+D-00',
    version: null,
    targetOf: async () => file,
    refuseWhenStopped() {},
    async keepFormer() {
      writeFileSync(file.path, 'D-78, by hand\n');
      return at('copy');
    },
  });
  await expect(saved).rejects.toThrow('doors.csv was changed in the meantime');
  expect(read('doors.csv')).toBe('D-78, by hand\n');
});

test('an agent that names no version doesn’t replace what somebody has saved since it read the file', async () => {
  const { patch, at, read, call, folder } = openProject();
  const readFile = () =>
    call(
      'function',
      { name: 'read_file', arguments: { path: 'doors.csv' } },
      // The agent may have read the file for an earlier message.
      { roots: [folder], run_id: 'run_0' },
    );
  await readFile();
  expect(await patch('update_file', 'doors.csv', '-D-01\n+D-1')).toMatch(/^completed/);
  expect(await patch('create_file', 'doors.csv', '+D-1')).toMatch(/^completed/);
  writeOldFile(at('doors.csv'), 'D-1\nD-2, by hand\n');
  expect(await patch('update_file', 'doors.csv', '-D-1\n+D-3')).toMatch(/^completed/);
  expect(await patch('create_file', 'doors.csv', '+D-3')).toMatch(/^failed: .*changed in the meantime/);
  expect(read('doors.csv')).toBe('D-3\nD-2, by hand\n');
  await readFile();
  expect(await patch('create_file', 'doors.csv', '+D-3')).toMatch(/^completed/);
  await patch('delete_file', 'doors.csv');
  expect(await patch('create_file', 'doors.csv', '+D-4')).toMatch(/^completed/);
});

test('a file is changed only once another program has written it completely', async () => {
  const { patch, at, read } = openProject();
  const rows = Array.from({ length: 20 }, (_, number) => `D-${number};oak\n`);
  writeFileSync(at('doors.csv'), '');
  const exported = (async () => {
    for (const row of rows) {
      appendFileSync(at('doors.csv'), row);
      await wait(100);
    }
  })();
  expect(await patch('update_file', 'doors.csv', '-D-1;oak\n+D-1;beech')).toMatch(/^completed/);
  await exported;
  expect(read('doors.csv')).toBe(rows.join('').replace('D-1;oak', 'D-1;beech'));
});

test('nothing is changed after the run was stopped, even if a patch had to wait', async () => {
  const { agent, patch, at, read } = openProject();
  // Either patch may come first. Both wait, because another program may still be writing these new files.
  const names = ['doors.csv', 'walls.csv'];
  for (const name of names) writeFileSync(at(name), 'D-01\n');
  const patches = [patch('delete_file', 'doors.csv'), patch('update_file', 'walls.csv', '-D-01\n+D-02')];
  await wait(200);
  agent.cancelRunChildren('run_1');
  expect(await Promise.all(patches)).toEqual(Array(2).fill('cancelled: The run was stopped.'));
  expect(names.map(read)).toEqual(['D-01\n', 'D-01\n']);
});

test('users can get back what the agent has replaced, changed or deleted', async () => {
  const { apply, patch, folder, home } = openProject();
  const copies: string[] = [];
  for (const [type, diff] of [['create_file', '+one'], ['update_file', '-one\n+two'], ['delete_file']]) {
    const answer = await apply({ type, path: 'doors.csv', diff });
    const { output, former = '' } = (answer.ok && answer.result) as PatchResult;
    expect(output).toContain(former);
    expect(relative(join(home, 'Dolva', 'replaced'), former)).toMatch(
      /^\d{4}-[-\d. ]+.doors( \(\d\))?\.csv$/,
    );
    copies.push(readFileSync(former, 'utf8'));
  }
  expect(copies).toEqual(['D-01\nD-02\n', 'one\n', 'two\n']);
  // Without a copy, the file stays.
  rmSync(join(home, 'Dolva'), { recursive: true });
  writeFileSync(join(home, 'Dolva'), '');
  writeOldFile(join(folder, 'doors.csv'), 'D-01\n');
  expect(await patch('delete_file', 'doors.csv')).toMatch(/^failed/);
  expect(readFileSync(join(folder, 'doors.csv'), 'utf8')).toBe('D-01\n');
});

const excel = Buffer.from('Fl\xe4che;1\r\n', 'latin1');

test.each<[name: string, before: string | Buffer | null, text: string, after: string | Buffer]>([
  ['rooms.csv', excel, '+Küche;2\n+Bad;3', Buffer.from('K\xfcche;2\r\nBad;3\r\n', 'latin1')],
  ['rooms.csv', excel, '+Łazienka;2', '\ufeffŁazienka;2\r\n'],
  ['rooms.csv', null, '+Fläche', '\ufeffFläche\n'],
  ['rooms.csv', 'Area\n', '+Area\n+12', 'Area\n12\n'],
  ['rooms.txt', Buffer.from('\ufeffBad', 'utf16le'), '+Küche', Buffer.from('\ufeffKüche\n', 'utf16le')],
  ['old.txt', 'a\rb\r', '+b\n+c', 'b\rc\r'],
  ['run.bat', null, '+cd\n+dir', 'cd\r\ndir\r\n'],
])('the new text of %s after %j keeps what programs expect of it', async (name, before, diff, after) => {
  const { patch, at } = openProject();
  if (before !== null) writeOldFile(at(name), before);
  expect(await patch('create_file', name, diff)).toMatch(/^completed/);
  expect(readFileSync(at(name))).toEqual(Buffer.from(after));
});

posixTest(
  'a file is found by its name as people write it, and a link in its place gives no access',
  async () => {
    const { patch, at, read, home } = openProject();
    const onMac = 'Mo\u0308bel';
    mkdirSync(at(onMac));
    writeOldFile(at(`${onMac}/Ku\u0308che.txt`), 'oak\n');
    writeOldFile(at(' notes .txt '), 'oak\n');
    symlinkSync(join(home, 'secret.txt'), at('Tu\u0308r.txt'));
    const change = '-oak\n+pine';
    expect(await patch('update_file', 'M\u00f6bel/K\u00fcche.txt', change)).toMatch(/^completed/);
    expect(await patch('create_file', at('M\u00f6bel/Bad.txt'), '+oak')).toMatch(/^completed/);
    expect(readdirSync(at(onMac)).sort()).toEqual(['Bad.txt', 'Ku\u0308che.txt']);
    expect(await patch('update_file', ' notes .txt ', change)).toMatch(/^completed/);
    expect(read(' notes .txt ')).toBe('pine\n');
    expect(await patch('create_file', 'T\u00fcr.txt', '+x')).toMatch(/^path_not_allowed/);
  },
);
