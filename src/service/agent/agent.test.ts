import { mkdirSync, readFileSync, symlinkSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { openAgent } from '../../main/agent/testing/openAgent';
import { writeOldFile } from '../../main/agent/testing/writeOldFile';
import { searchFiles } from '../../main/agent/tools/files/search/searchFiles';
import { hasLinks, isUnderWine } from '../../shell/testing/systems';
import type { ChatPage, ToolRunner } from '../testing/ChatPage';
import { TestService } from '../testing/TestService';

let service: TestService;
let page: ChatPage;
let folder: string;
let tools: ToolRunner;
beforeEach(async () => {
  service = await TestService.start();
  const session = await service.signIn();
  page = await service.openChat(await service.createChat(session), session);
  const { home, call } = openAgent();
  folder = join(home, 'dolva house');
  mkdirSync(folder);
  tools = async (kind, payload) => {
    if (payload.name !== 'search_files') return call(kind, payload, { roots: [folder] });
    // The app searches in a worker thread, which only exists in its build.
    const { root, pattern, max_results } = payload.arguments as Record<string, string>;
    const search = { root: String(root), pattern: String(pattern), maxResults: Number(max_results) };
    return { ok: true, result: { output: searchFiles({ ...search, glob: null, timeMs: 10_000 }) } };
  };
});
afterEach(() => service.end());

test('lists a folder', async () => {
  mkdirSync(join(folder, 'plans'));
  writeFileSync(join(folder, 'a `b`.txt'), '');
  page.ask('list the folder', folder);
  await page.runNextTool(tools);
  expect(await page.answer()).toMatch(
    / contains 1 folder and 1 file:\n\n- `plans\/`\n- \[``a `b`.txt``\]\(\S+(?:\/|%5C)a%20%60b%60.txt\)$/,
  );
});

// Under Wine, each new file makes it read the whole folder again, which takes too long.
test.skipIf(isUnderWine)('counts everything in a large folder', async () => {
  for (let number = 0; number < 1500; number++) writeFileSync(join(folder, `drawing ${number}.dwg`), '');
  page.ask('list the folder', folder);
  await page.runNextTool(tools);
  expect(await page.answer()).toMatch(/ contains 1500 files:.*… and 1440 more\.$/s);
});

const LINK_OUTSIDE: [string, RegExp] = [
  'read ./link.txt',
  /^I couldn’t read `link.txt`: `It leads to \/etc\/hosts, which is outside this project/,
];

test.each<[message: string, answer: RegExp]>([
  ['list the folder plans', /^I couldn’t list `plans`: `path does not exist: .*plans`$/],
  ['read ../secret.txt', /^I couldn’t read `.*secret.txt`: `It is outside this project/],
  ...(hasLinks ? [LINK_OUTSIDE] : []),
])('explains why it can’t: %s', async (message, answer) => {
  if (hasLinks) symlinkSync('/etc/hosts', join(folder, 'link.txt'));
  page.ask(message, folder);
  await page.runNextTool(tools);
  expect(await page.answer()).toMatch(answer);
});

test('names the text files that are too large to be searched', async () => {
  writeOldFile(join(folder, 'House.ifc'), 'x'.repeat(5 * 1024 * 1024 + 1));
  page.ask('find fire door', folder);
  await page.runNextTool(tools);
  expect(await page.answer()).toMatch(/^No text file .*larger than 5 MB:\n- `.*House.ifc`$/s);
});

test('says when a search ended before all files were searched', async () => {
  page.ask('find fire door', folder);
  const note = 'Not all files were searched.';
  const output = { matches: [], truncated: true, note, files_scanned: 900, files_left_out: 0 };
  await page.runNextTool(async () => ({ ok: true, result: { output } }));
  expect(await page.answer()).toMatch(/^I haven’t found `fire door` .* yet\..*isn’t complete/s);
});

test('doesn’t call a folder empty that it can’t read', async () => {
  page.ask('list the folder plans', folder);
  const output = { entries: [], truncated: false, folders_unreadable: [join(folder, 'plans')] };
  await page.runNextTool(async () => ({ ok: true, result: { output } }));
  expect(await page.answer()).toBe('I have no permission to read `plans`.');
});

test('finds text with special characters', async () => {
  const text = '-e $(touch hacked) "; touch hacked; " 100%';
  writeFileSync(join(folder, 'costs #1.txt'), `Doors\n${text}\n`);
  page.ask(`find ${text}`, folder);
  await page.runNextTool(tools);
  expect(await page.answer()).toContain(`costs%20%231.txt)\n- 2: \`${text}\``);
});

test('finds a long file in the project and reads its first lines', async () => {
  mkdirSync(join(folder, 'lists'));
  writeFileSync(join(folder, 'lists/Rooms.csv'), 'Küche;12,5 m²\n'.repeat(2000));
  page.ask('read rooms.csv', folder);
  await page.runNextTool(tools);
  await page.runNextTool(tools);
  const answer = await page.answer();
  expect(answer).toContain(`This is the beginning of [\`${join('lists', 'Rooms.csv')}\`](`);
  expect(answer).toMatch(/:\n\n```\n(Küche;12,5 m²\n){400,}```$/);
});

test('writes and replaces files only with the user’s consent', async () => {
  page.ask('write “oak, “pine” & $HOME” to lists/wood.txt', folder);
  await page.runNextTool(tools);
  await page.approveNext();
  await page.runNextTool(tools);
  const file = join(folder, 'lists/wood.txt');
  expect(await page.answer()).toBe(
    `I’ve written \`${join('lists', 'wood.txt')}\`.\n\n\`\`\`dolva-output\n${file}\n\`\`\``,
  );
  expect(readFileSync(file, 'utf8')).toBe('oak, “pine” & $HOME\n');

  page.ask('write “beech” to lists/wood.txt', folder);
  await page.next('run.started');
  await page.runNextTool(tools);
  await page.runNextTool(tools);
  expect(await page.approveNext(false)).toContain(`Replace the 1 line of ${file} with this one:`);
  expect(await page.answer()).toContain('haven’t written');
  expect(readFileSync(file, 'utf8')).toContain('oak');

  page.ask('write “beech” to new.txt', folder);
  await page.next('run.started');
  await page.runNextTool(tools);
  writeFileSync(join(folder, 'new.txt'), 'by hand');
  await page.approveNext();
  await page.runNextTool(tools);
  expect(await page.answer()).toContain('was created in the meantime');
  expect(readFileSync(join(folder, 'new.txt'), 'utf8')).toBe('by hand');
});

test('changes what the user has seen, and nothing that was saved while the user was deciding', async () => {
  const file = join(folder, 'rooms.csv');
  const ask = async (message: string, tools: number, saved: string) => {
    writeOldFile(file, 'Kitchen;oak\nBath;pine\n');
    page.ask(message, folder);
    await page.next('run.started');
    for (let count = 0; count < tools; count += 1) await page.runNextTool(run);
    writeOldFile(file, saved);
    await page.approveNext();
  };
  const run: ToolRunner = (...call) => tools(...call);
  await ask('write “Hall” to rooms.csv', 2, 'Kitchen;oak\nBath;pine\nHall;oak\n');
  await page.runNextTool(tools);
  expect(await page.answer()).toContain('was changed in the meantime');
  expect(readFileSync(file, 'utf8')).toBe('Kitchen;oak\nBath;pine\nHall;oak\n');

  await ask('replace “pine” with “fir” in rooms.csv', 2, 'Kitchen;oak\nBath;pine\nHall;pine\n');
  await page.runNextTool(tools);
  await page.runNextTool(tools);
  expect(await page.answer()).toContain('was changed in the meantime');
  expect(readFileSync(file, 'utf8')).toBe('Kitchen;oak\nBath;pine\nHall;pine\n');

  await ask('replace “pine” with “fir” in rooms.csv', 2, 'Kitchen;beech\nBath;pine\n');
  await page.runNextTool(tools);
  await page.runNextTool(tools);
  await page.runNextTool(tools);
  expect(await page.answer()).toContain('I’ve changed 1 line');
  expect(readFileSync(file, 'utf8')).toBe('Kitchen;beech\nBath;fir\n');
});

test.each('xlsx docx pptx pdf png pln rvt 3dm dwg'.split(' '))(
  'refuses to overwrite a .%s file without asking',
  async (extension) => {
    const file = join(folder, `House.${extension}`);
    writeFileSync(file, '%PDF-1.7\nold');
    page.ask(`write “D-100” to House.${extension}`, folder);
    expect(await page.answer()).toMatch(/^I can’t write .*, only plain text\.$/);
    page.ask(`replace “old” with “new” in House.${extension}`, folder);
    await page.next('run.started');
    await page.runNextTool(tools);
    expect(await page.answer()).toMatch(/^I can’t change .*, only plain text\./);
    expect(readFileSync(file, 'utf8')).toBe('%PDF-1.7\nold');
  },
);

test('changes lines of a file with the user’s consent', async () => {
  const file = join(folder, 'wood.txt');
  writeFileSync(file, 'door: oak\r\nfloor: pine\r\nstair: oak, old oak\r\n');
  page.ask('replace “oak” with “$& beech” in wood.txt', folder);
  await page.runNextTool(tools);
  await page.runNextTool(tools);
  expect(await page.approveNext()).toContain('-door: oak\n+door: $& beech');
  await page.runNextTool(tools);
  expect(await page.answer()).toMatch(/^I’ve changed 2 lines of `wood.txt`/);
  expect(readFileSync(file, 'utf8')).toBe(
    'door: $& beech\r\nfloor: pine\r\nstair: $& beech, old $& beech\r\n',
  );
});

test('asks what to do, and for missing details', async () => {
  writeFileSync(join(folder, 'notes.md'), 'Call the carpenter.');
  page.ask('ask me something', folder);
  const what = await page.next('user.question');
  expect(what.options).toContain('Read a file');
  page.send({ type: 'user.answer', call_id: what.call_id, answer: 'Read a file', answers: ['Read a file'] });
  const which = await page.next('user.question');
  page.send({ type: 'user.question_hold', call_id: which.call_id });
  await page.next('user.question_held');
  page.send({ type: 'user.answer', call_id: which.call_id, answer: 'notes.md', answers: ['notes.md'] });
  expect(await page.next('user.answered')).toMatchObject({ answers: ['notes.md'], timed_out: false });
  await page.runNextTool(tools);
  await page.runNextTool(tools);
  expect(await page.answer()).toContain('Call the carpenter.');
});

test('prefers the open file among those with the same name, and says what it can’t read', async () => {
  const [one, other] = ['a', 'b'].map((name) => join(folder, name, 'notes.md'));
  for (const path of [one, other]) {
    mkdirSync(join(String(path), '..'));
    writeFileSync(String(path), String(path));
  }
  page.ask('read notes.md', folder, { open_files: [String(other)] });
  await page.runNextTool(tools);
  expect(await page.answer()).toContain(other);
  writeFileSync(join(folder, 'Door schedule.xlsx'), '');
  page.ask('read Door schedule.xlsx', folder);
  await page.next('run.started');
  await page.runNextTool(tools);
  expect(await page.answer()).toMatch(/^I can’t read Excel files.*\[`Door schedule.xlsx`\]\(/);
  page.ask('find "door" in Door schedule.xlsx', folder);
  await page.next('run.started');
  await page.runNextTool(tools);
  expect(await page.answer()).toMatch(/^I can’t search Excel files/);
});

test('finds a file whose extension is missing', async () => {
  writeFileSync(join(folder, 'notes.txt'), 'Call Anna.');
  page.ask('read notes', folder);
  await page.runNextTool(tools);
  await page.runNextTool(tools);
  expect(await page.answer()).toContain('Call Anna.');
});

test('suggests requests for this project if it doesn’t understand a message', async () => {
  writeFileSync(join(folder, 'Villa.pln'), '');
  page.ask('Which wood is best?', folder);
  await page.runNextTool(tools);
  expect(await page.answer()).toMatch(/- How many doors are in Villa.pln\?\n.*`DOLVA_MODEL_ADDRESS`/s);
});

test('ends the run if the user doesn’t answer', async () => {
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
  page.ask('find a text', folder);
  const { window_s = 0 } = await page.next('user.question');
  vi.advanceTimersByTime(window_s * 1000);
  vi.useRealTimers();
  expect(await page.next('user.answered')).toMatchObject({ timed_out: true });
  expect(await page.answer()).toContain('I got no answer');
  await page.next('run.completed');
});

test('a command stays active for the rest of the chat', async () => {
  writeFileSync(join(folder, 'wood.txt'), 'oak\npine\n');
  page.ask('/find-text oak', folder, { commands: ['find-text'] });
  await page.runNextTool(tools);
  expect(await page.answer()).toContain('- 1: `oak`');
  page.ask('pine', folder, { commands: ['list-folder', 'find-text'] });
  await page.next('run.started');
  await page.runNextTool(tools);
  expect(await page.answer()).toContain('- 2: `pine`');
});

test('changes nothing in “Look only” mode', async () => {
  page.ask('write “oak” to wood.txt', folder, { model: 'look-only', reasoning_effort: 'low' });
  expect(await page.answer()).toContain('I only look');
  expect(page.runFrames.map(({ type }) => type)).not.toContain('reasoning.step');
});
