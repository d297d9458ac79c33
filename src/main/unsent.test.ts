import { mkdirSync, mkdtempSync, openSync, readdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { ScriptedShell } from '../shell/scripted/ScriptedShell';
import { UnsentMessages } from './unsent';

vi.mock('node:fs', { spy: true });

let folder: string;
const { windows } = new ScriptedShell();
const openPage = () => windows.createMain().page;

beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), 'dolva-unsent-'));
});
afterEach(() => {
  vi.useRealTimers();
  rmSync(folder, { recursive: true, maxRetries: 10 });
});

test('messages survive a restart until they are removed', () => {
  const page = openPage();
  const unsent = new UnsentMessages(folder);
  unsent.keep(page, 'ada house', 'c', { draft: 'One' });
  unsent.keep(page, 'ada house', 'd', { draft: 'Two' });
  unsent.keep(page, 'ada house', 'd', null);
  unsent.keep(page, 'bob house', 'c', { draft: 'Mine' });
  expect(new UnsentMessages(folder).take(page, 'ada house')).toEqual({ c: { draft: 'One' } });
});

test('a message belongs to only one open window', () => {
  const first = windows.createMain();
  const second = windows.createMain();
  const unsent = new UnsentMessages(folder);
  unsent.keep(first.page, 'p', 'c', 'One');
  expect(unsent.take(second.page, 'p')).toEqual({});
  expect(unsent.take(first.page, 'p')).toEqual({ c: 'One' });
  first.destroy();
  expect(unsent.take(second.page, 'p')).toEqual({ c: 'One' });
});

test('two windows can use the same key without overwriting each other’s messages', () => {
  const first = windows.createMain();
  const second = windows.createMain();
  const unsent = new UnsentMessages(folder);
  unsent.keep(first.page, 'p', 'c', 'One');
  unsent.keep(second.page, 'p', 'c', null);
  expect(unsent.take(first.page, 'p')).toEqual({ c: 'One' });
  unsent.keep(second.page, 'p', 'c', 'Two');
  const next = new UnsentMessages(folder);
  expect([next.take(first.page, 'p'), next.take(second.page, 'p')]).toEqual([{ c: 'One' }, { c: 'Two' }]);
});

test('what a closed window has left goes to the next window that claims it, also after a restart', () => {
  const [first, second, third] = [1, 2, 3].map(() => windows.createMain());
  if (!first || !second || !third) throw new Error('The windows are missing.');
  const unsent = new UnsentMessages(folder);
  const told = vi.fn();
  unsent.onLeft.on(told);
  unsent.keep(first.page, 'p', 'c', 'One');
  unsent.keep(second.page, 'p', 'c', 'Two');
  const restarted = new UnsentMessages(folder);
  expect(restarted.claim(third.page, 'p', 'c')).toEqual({ own: 'One', left: ['Two'] });

  first.destroy();
  expect(told).toHaveBeenCalledOnce();
  for (let times = 0; times < 2; times++) {
    expect(unsent.claim(second.page, 'p', 'c')).toEqual({ own: 'Two', left: ['One'] });
  }
  expect(unsent.claim(third.page, 'p', 'c')).toEqual({ own: null, left: [] });
  unsent.keep(second.page, 'p', 'c', 'Both');
  expect(new UnsentMessages(folder).claim(third.page, 'p', 'c')).toEqual({ own: 'Both', left: [] });
});

test('messages about a document move with it and its folders', () => {
  const { page } = windows.createMain();
  const unsent = new UnsentMessages(folder);
  unsent.move('/p/old', '/p/new');
  unsent.keep(page, 'edits of /p/old/House.rvt', 'a', 'Move');
  unsent.keep(page, 'edits of /p/older/House.rvt', 'b', 'Stay');
  unsent.keep(page, 'ada house', 'c', 'Chat');
  const next = new UnsentMessages(folder);
  next.move('/p/old', '/p/new');
  next.move('/p/new/House.rvt', '/p/new/Home.rvt');
  for (const each of [next, new UnsentMessages(folder)]) {
    expect(each.take(page, 'edits of /p/new/Home.rvt')).toEqual({ a: 'Move' });
    expect(each.take(page, 'edits of /p/old/House.rvt')).toEqual({});
    expect(each.take(page, 'edits of /p/older/House.rvt')).toEqual({ b: 'Stay' });
  }
});

test('messages move with their documents even if the disk is full for a moment', async () => {
  vi.useFakeTimers();
  vi.spyOn(console, 'warn').mockImplementation(() => {});
  const page = openPage();
  const unsent = new UnsentMessages(folder);
  for (const name of ['a', 'b']) unsent.keep(page, `edits of /p/old/${name}.rvt`, 'e', name);
  const opened = vi.mocked(openSync).mockImplementation(() => {
    throw Object.assign(new Error('ENOSPC'), { code: 'ENOSPC' });
  });
  // Every window reports the move.
  for (let window = 0; window < 2; window++) unsent.move('/p/old', '/p/new');
  const moved = (messages: UnsentMessages) =>
    ['a', 'b'].map((name) => messages.take(page, `edits of /p/new/${name}.rvt`));
  expect(moved(unsent)).toEqual([{ e: 'a' }, { e: 'b' }]);
  expect(new UnsentMessages(folder).take(page, 'edits of /p/old/a.rvt')).toEqual({ e: 'a' });
  opened.mockRestore();
  await vi.advanceTimersByTimeAsync(5000);
  expect(moved(new UnsentMessages(folder))).toEqual([{ e: 'a' }, { e: 'b' }]);
  expect(new UnsentMessages(folder).take(page, 'edits of /p/old/a.rvt')).toEqual({});
});

test('a failed save is reported and retried', async () => {
  vi.useFakeTimers();
  vi.spyOn(console, 'warn').mockImplementation(() => {});
  const page = openPage();
  const unsent = new UnsentMessages(folder);
  const problems: (string | null)[] = [];
  unsent.onProblem.on((problem) => problems.push(problem));
  unsent.keep(page, 'p', 'c', 'One');
  const [file = ''] = readdirSync(join(folder, 'unsent'));
  const inTheWay = join(folder, 'unsent', `${file}.tmp`);
  mkdirSync(inTheWay);
  unsent.keep(page, 'p', 'c', 'Two');
  expect(problems).toEqual([null, expect.stringMatching(/lost if Dolva closes/)]);
  expect(unsent.take(page, 'p')).toEqual({ c: 'Two' });
  expect(new UnsentMessages(folder).take(page, 'p')).toEqual({ c: 'One' });

  rmSync(inTheWay, { recursive: true });
  await vi.advanceTimersByTimeAsync(5000);
  expect(problems.at(-1)).toBeNull();
  expect(new UnsentMessages(folder).take(page, 'p')).toEqual({ c: 'Two' });
});

test('a damaged file causes no errors', () => {
  const unsent = new UnsentMessages(folder);
  unsent.keep(openPage(), 'p', 'c', 'One');
  const [file = ''] = readdirSync(join(folder, 'unsent'));
  writeFileSync(join(folder, 'unsent', file), '{"c": "On');
  const warning = vi.spyOn(console, 'warn').mockImplementation(() => {});
  const next = new UnsentMessages(folder);
  expect(next.take(openPage(), 'p')).toEqual({});
  expect(warning).toHaveBeenCalledOnce();
  next.keep(openPage(), 'p', 'c', 'Two');
  expect(new UnsentMessages(folder).take(openPage(), 'p')).toEqual({ c: 'Two' });
});

test('a file that can’t be opened for a moment keeps its messages', async () => {
  vi.useFakeTimers();
  vi.spyOn(console, 'warn').mockImplementation(() => {});
  const page = openPage();
  new UnsentMessages(folder).keep(page, 'p', 'c', 'One');
  const read = vi.mocked(readFileSync).mockImplementation(() => {
    throw Object.assign(new Error('EACCES'), { code: 'EACCES' });
  });
  const unsent = new UnsentMessages(folder);
  const problems: (string | null)[] = [];
  unsent.onProblem.on((problem) => problems.push(problem));
  unsent.keep(page, 'p', 'd', 'Two');
  read.mockRestore();
  await vi.advanceTimersByTimeAsync(5000);
  expect(problems).toEqual([expect.stringMatching(/lost if Dolva closes/), null]);
  expect(new UnsentMessages(folder).take(page, 'p')).toEqual({ c: 'One', d: 'Two' });
});
