import {
  chmodSync,
  lstatSync,
  mkdirSync,
  readdirSync,
  readFileSync,
  statSync,
  symlinkSync,
  truncateSync,
  writeFileSync,
} from 'node:fs';
import { join, sep } from 'node:path';
import { expect, test, vi } from 'vitest';
import { hasLinks, posixTest } from '../../../../shell/testing/systems';
import { chunksOf, openAgent } from '../../testing/openAgent';
import { updateFileOp } from './fileOps';

const MIB = 1024 * 1024;

function openProject() {
  const { call, home, window } = openAgent();
  const folder = join(home, 'project');
  mkdirSync(join(folder, 'plans'), { recursive: true });
  writeFileSync(join(folder, 'doors.csv'), 'D-01\nD-02\n');
  writeFileSync(join(home, 'secret.txt'), 'secret\n');
  /** Returns the status and output of a patch, or the code and message of the error. */
  const patch = async (type: string, path: unknown, diff?: string) => {
    const answer = await call('apply_patch_call', { operation: { type, path, diff } }, { roots: [folder] });
    if (!answer.ok) return `${answer.error.code}: ${answer.error.message}`;
    const { status, output } = answer.result as { status: string; output: string };
    return `${status}: ${output}`.replaceAll(sep, '/');
  };
  const at = (name: string) => join(folder, name);
  const read = (name: string) => readFileSync(at(name), 'latin1');
  const shown = () => chunksOf(window).map(({ data }) => data.replaceAll(sep, '/'));
  return { patch, at, read, shown, folder, home };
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
  const lines = '✎ Deleted lists/wood.txt\r\n✖ File not found: lists/wood.txt\r\n';
  await vi.waitFor(() => expect(shown().join('')).toContain(lines));
});

posixTest('a changed file keeps its encoding, its permissions and the link that leads to it', async () => {
  const { patch, at, read } = openProject();
  writeFileSync(at('plans/rooms.txt'), 'K\xfcche \x80 12\r\nBad\r\n', 'latin1');
  writeFileSync(at('marked.txt'), '\uFEFFold\n');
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

test('simultaneous patches to the same file are all applied', async () => {
  const { patch, read } = openProject();
  const numbers = Array.from({ length: 10 }, (_, number) => `N-${number}`);
  await Promise.all(
    numbers.map((number) => patch('update_file', 'doors.csv', `+${number}\n*** End of File`)),
  );
  expect(read('doors.csv')).toBe(`D-01\nD-02\n${numbers.join('\n')}\n`);
});

test('changes saved by another program in the meantime aren’t overwritten', async () => {
  const { at, read } = openProject();
  const file = { path: at('doors.csv'), label: 'doors.csv' };
  const saved = updateFileOp(file, '*** Move to: doors.csv\n+D-00', () => {
    writeFileSync(file.path, 'D-77, by hand\n');
    return file;
  });
  await expect(saved).rejects.toThrow('doors.csv was changed by another program meanwhile');
  expect(read('doors.csv')).toBe('D-77, by hand\n');
});
