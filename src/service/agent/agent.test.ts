import { mkdirSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { ChatPage } from '../testing/ChatPage';
import { TestService } from '../testing/TestService';

let service: TestService;
let page: ChatPage;
let folder: string;
beforeEach(async () => {
  service = await TestService.start();
  const session = await service.signIn();
  page = await service.openChat(await service.createChat(session), session);
  folder = mkdtempSync(join(tmpdir(), 'dolva house '));
});
afterEach(() => {
  service.end();
  rmSync(folder, { recursive: true });
});

test('lists a folder', async () => {
  mkdirSync(join(folder, 'plans'));
  writeFileSync(join(folder, 'a `b`.txt'), '');
  page.ask('list the folder', folder);
  await page.runNextCommand();
  expect(await page.answer()).toMatch(/ holds 1 folder and 1 file:\n\n- `plans\/`\n- ``a `b`.txt``$/);
});

test('counts everything in a large folder', async () => {
  for (let number = 0; number < 1500; number++) writeFileSync(join(folder, `drawing ${number}.dwg`), '');
  page.ask('list the folder', folder);
  await page.runNextCommand();
  expect(await page.answer()).toMatch(/ holds 1500 files:.*… and 1440 more\.$/s);
});

test('says why it can’t', async () => {
  page.ask('list the folder plans', folder);
  await page.runNextCommand();
  expect(await page.answer()).toMatch(/^I couldn’t list `plans`: `.*No such file or directory`$/);
});

test('finds a text whatever signs it holds', async () => {
  const text = '-e $(touch hacked) "; touch hacked; " 100%';
  writeFileSync(join(folder, 'costs: all.txt'), `Doors\n${text}\n`);
  page.ask(`find ${text}`, folder);
  await page.runNextCommand();
  expect(await page.answer()).toContain(`\`costs: all.txt\`\n- 2: \`${text}\``);
  page.ask('find hacked.txt', folder);
  await page.next('run.started');
  await page.runNextCommand();
  expect(() => readFileSync(join(folder, 'hacked'))).toThrow();
});

test('reads the beginning of a long file, in whole lines', async () => {
  writeFileSync(join(folder, 'rooms.csv'), 'Küche;12,5 m²\n'.repeat(2000));
  page.ask('read rooms.csv', folder);
  await page.runNextCommand();
  const answer = await page.answer();
  expect(answer).toMatch(/^This is the beginning of `rooms.csv`:\n\n```\n(Küche;12,5 m²\n){400,}```$/);
});

test('writes a new file and replaces one only with the user’s consent', async () => {
  page.ask('write “oak, “pine” & $HOME” to lists/wood.txt', folder);
  await page.runNextCommand();
  await page.approveNext();
  await page.runNextCommand();
  const file = join(folder, 'lists/wood.txt');
  expect(await page.answer()).toBe(`I’ve written \`lists/wood.txt\`.\n\n\`\`\`dolva-output\n${file}\n\`\`\``);
  expect(readFileSync(file, 'utf8')).toBe('“oak, “pine” & $HOME”\n');

  page.ask('write “beech” to lists/wood.txt', folder);
  await page.next('run.started');
  await page.runNextCommand();
  const gate = await page.next('approval.request');
  expect(gate).toMatchObject({ kind: 'destructive_shell', detail: expect.stringContaining(file) });
  page.send({ type: 'approval.response', call_id: gate.call_id, approved: false });
  expect(await page.answer()).toContain('haven’t written');
  expect(readFileSync(file, 'utf8')).toContain('oak');
});

test('asks what to do and for what it needs to know', async () => {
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
  await page.runNextCommand();
  expect(await page.answer()).toContain('Call the carpenter.');
});

test('goes on by itself when no answer comes', async () => {
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
  page.ask('find a text', folder);
  const { window_s = 0 } = await page.next('user.question');
  vi.advanceTimersByTime(window_s * 1000);
  vi.useRealTimers();
  expect(await page.next('user.answered')).toMatchObject({ timed_out: true });
  expect(await page.answer()).toContain('No answer came');
  await page.next('run.completed');
});

test('a command goes on for the rest of the chat', async () => {
  writeFileSync(join(folder, 'wood.txt'), 'oak\npine\n');
  page.ask('/find-text oak', folder, { commands: ['find-text'] });
  await page.runNextCommand();
  expect(await page.answer()).toContain('- 1: `oak`');
  page.ask('pine', folder, { commands: ['list-folder', 'find-text'] });
  await page.next('run.started');
  await page.runNextCommand();
  expect(await page.answer()).toContain('- 2: `pine`');
});

test('changes nothing in the mode that only looks', async () => {
  page.ask('write “oak” to wood.txt', folder, { model: 'look-only', reasoning_effort: 'low' });
  expect(await page.answer()).toContain('I only look');
  expect(page.runFrames.map(({ type }) => type)).not.toContain('reasoning.step');
});
