import { writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { DatabaseSync } from 'node:sqlite';
import { afterEach, beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import type { ChatSummary, SignInSession } from '../../shared/protocol/rest';
import { posixTest } from '../../shell/testing/systems';
import type { ToolRunner } from '../testing/ChatPage';
import { TestService } from '../testing/TestService';

let service: TestService;
let anna: SignInSession;
let chat: ChatSummary;
beforeEach(async () => {
  service = await TestService.start();
  anna = await service.signIn();
  chat = await service.createChat(anna);
});
afterEach(() => service.end());

const api = async (path: string) => (await service.call('GET', `/api/v1${path}`, undefined, anna)).body;
/** Replies to the agent, which reads an existing file before it asks whether it may replace it. */
const readsNotes: ToolRunner = async () => ({
  ok: true,
  result: { output: { content: 'oak', version: '1', total_lines: 1, truncated: false } },
});
const runs = async () => (await api(`/chats/${chat.id}/runs`)).items;

posixTest('a message is answered with a tool call and stays in the history', async () => {
  const page = await service.openChat(chat, anna);
  page.ask('run echo built; exit 3', service.folder, { client_run_id: 'client-run' });
  const started = await page.next('run.started');
  expect(started).toMatchObject({ client_run_id: 'client-run', model: 'local-agent', seq: 1 });
  expect(await page.next('chat.updated')).toMatchObject({ name: 'Run echo built; exit 3' });

  expect(await page.approveNext()).toBe('echo built; exit 3');
  expect(await page.runNextCommand()).toBe('echo built; exit 3');
  const content = await page.answer();
  expect(content).toBe('`echo built; exit 3` failed with exit code 3:\n\n```\nbuilt\n```');
  const completed = await page.next('run.completed');
  expect(completed).toMatchObject({ cost_usd: 0, usage: { input_tokens: 0, output_tokens: 0 } });

  const { items: messages } = await api(`/chats/${chat.id}/messages`);
  expect(messages).toMatchObject([
    { role: 'user', id: started.user_message_id, user_id: anna.user.id, run_id: started.run_id },
    { role: 'assistant', content, user_id: null },
  ]);
  expect(await runs()).toMatchObject([{ id: started.run_id, status: 'completed', cost_usd: 0, error: null }]);
  const { items: events } = await api(`/runs/${started.run_id}/events?tool_calls=300`);
  expect(events).toEqual(page.runFrames);
});

test('a command stays active for the rest of the chat', async () => {
  const page = await service.openChat(chat, anna);
  page.ask('oak', service.folder, { commands: ['find'] });
  await page.next('run.started');
  const { items } = await api('/projects');
  const { items: chats } = await api(`/projects/${items[0].id}/chats`);
  expect(chats).toMatchObject([{ id: chat.id, commands: ['find'] }]);
});

test('messages stay in order if the system clock is set back', async () => {
  const page = await service.openChat(chat, anna);
  page.ask('help', service.folder);
  await page.next('run.completed');
  vi.useFakeTimers({ toFake: ['Date'], now: Date.now() - 3_600_000 });
  onTestFinished(() => void vi.useRealTimers());
  page.ask('help again', service.folder);
  const { run_id, duration_ms } = await page.next('run.completed');
  expect(duration_ms).toBeGreaterThanOrEqual(0);
  expect((await runs())[0].id).toBe(run_id);
  const { items } = await api(`/chats/${chat.id}/messages`);
  const times = items.map(({ created_at }: { created_at: string }) => created_at);
  expect(times).toEqual([...times].sort());
});

test('a page that reconnects gets exactly the events that it missed', async () => {
  const first = await service.openChat(chat, anna);
  writeFileSync(join(service.folder, 'notes.txt'), 'oak');
  first.ask('write notes.txt: Hello', service.folder);
  await first.runNextTool(readsNotes);
  const { run_id, seq = 0 } = await first.next('approval.request');
  const before = [...first.runFrames];
  await first.leave();

  const unaware = await service.openChat(chat, anna);
  const second = await service.openChat(chat, anna, { run_id, since_seq: '2' });
  await second.approveNext();
  expect(second.runFrames.slice(0, seq - 2)).toEqual(before.slice(2));
  await second.runNextTool(async () => ({ ok: true, result: { status: 'completed', output: '' } }));
  const { seq: last } = await second.next('run.completed');
  const numbers = (from: number) => Array.from({ length: (last ?? 0) - from }, (_, at) => from + at + 1);
  expect(second.runFrames.map((frame) => frame.seq)).toEqual(numbers(2));
  await unaware.next('run.completed');
  expect(unaware.runFrames.map((frame) => frame.seq)).toEqual(numbers(seq));
});

test('a connection is closed when its token expires', async () => {
  await service.restart({ accessMs: 300 });
  const page = await service.openChat(chat, await service.signIn());
  expect(await page.closeCode()).toBe(4401);
});

test('only the machine that a run works on can reply to its calls', async () => {
  const ben = await service.signIn('ben@example.com');
  const [project] = (await api('/projects')).items;
  await service.call('POST', `/api/v1/projects/${project.id}/members`, { email: 'ben@example.com' }, anna);
  const hers = await service.openChat(chat, anna);
  const his = await service.openChat(chat, ben, { machine_id: 'another' });
  hers.ask('run rm plan.dwg');
  const shown = await his.next('approval.request');
  expect(shown.machine_id).toBe('machine');
  his.send({ type: 'approval.response', call_id: shown.call_id, approved: true });
  expect(await his.next('error')).toMatchObject({ code: 'unknown_call_id' });
  await hers.approveNext(false);
  expect(await hers.answer()).toBe('All right, I haven’t run `rm plan.dwg`.');
});

test('a chat has one run at a time, and another can start after it is stopped', async () => {
  const page = await service.openChat(chat, anna);
  page.ask('ask me something');
  const { run_id } = await page.next('user.question');
  expect(await runs()).toMatchObject([{ status: 'waiting_user' }]);
  page.ask('list the folder', undefined, { client_run_id: 'client-run' });
  expect(await page.next('error')).toMatchObject({ code: 'run_already_active', client_run_id: 'client-run' });
  page.send({ type: 'run.cancel', run_id });
  await page.next('run.cancelled');
  page.ask('Hello!');
  expect(await page.answer()).toContain('I don’t understand');
});

test('a repeated message begins no second run, and one that was written before the latest run is refused', async () => {
  const page = await service.openChat(chat, anna);
  page.ask('Hello!', undefined, { client_run_id: 'first' });
  const { run_id } = await page.next('run.completed');
  const events = page.runFrames;
  page.ask('Hello!', undefined, { client_run_id: 'first' });
  await page.next('run.completed');
  expect(page.runFrames).toEqual([...events, ...events]);

  page.ask('Hello again!', undefined, { last_run_id: run_id });
  await page.next('run.completed');
  page.ask('And now?', undefined, { client_run_id: 'late', last_run_id: run_id });
  expect(await page.next('error')).toMatchObject({ code: 'chat_has_gone_on', client_run_id: 'late' });
  expect(await runs()).toHaveLength(2);
});

test('signing out stops the runs on this machine, and leaves those on other machines alone', async () => {
  const elsewhere = await service.signIn();
  const page = await service.openChat(chat, anna);
  const other = await service.openChat(chat, elsewhere, { machine_id: 'another' });
  other.ask('ask me something');
  await page.next('user.question');
  const closed = page.closeCode();
  await service.call('POST', '/auth/v1/logout', {}, anna);
  await closed;
  expect(other.runFrames.at(-1)?.type).toBe('user.question');

  await service.call('POST', '/auth/v1/logout', {}, elsewhere);
  anna = await service.signIn();
  expect(await runs()).toMatchObject([{ status: 'cancelled' }]);
});

test('a run fails if its machine stays disconnected or the service is restarted', async () => {
  await service.restart({ absenceLimitMs: 200 });
  const page = await service.openChat(chat, anna);
  const watcher = await service.openChat(chat, anna, { machine_id: 'another' });
  page.ask('ask me something');
  const { run_id } = await page.next('user.question');
  await page.leave();
  expect(await watcher.next('run.failed')).toMatchObject({ run_id, error: { code: 'connection_lost' } });

  const back = await service.openChat(chat, anna);
  back.ask('ask me something');
  const question = await back.next('user.question');
  await service.restart();
  const query = { run_id: question.run_id, since_seq: String(question.seq) };
  const again = await service.openChat(chat, anna, query);
  expect(await again.next('run.failed')).toMatchObject({ error: { code: 'connection_lost' } });
  expect(again.runFrames).toHaveLength(1);
  expect(await runs()).toMatchObject([{ status: 'failed' }, { status: 'failed' }]);
});

test('a run fails if its events can’t be stored, and the next one works', async () => {
  const page = await service.openChat(chat, anna);
  page.ask('ask me something');
  const { call_id } = await page.next('user.question');
  const database = new DatabaseSync(join(service.folder, 'service.db'));
  database.exec('ALTER TABLE events RENAME TO lost');
  vi.spyOn(console, 'error').mockImplementation(() => {});
  page.send({ type: 'user.answer', call_id, answer: 'Read a file', answers: ['Read a file'] });
  expect(await page.next('run.failed')).toMatchObject({ error: { code: 'internal_error' } });
  database.exec('ALTER TABLE lost RENAME TO events');
  database.close();
  page.ask('Hello!');
  expect(await page.answer()).toContain('I don’t understand');
});

test('old events are returned in pages, limited by the number of tool calls', async () => {
  const page = await service.openChat(chat, anna);
  writeFileSync(join(service.folder, 'notes.txt'), 'oak');
  page.ask('write notes.txt: Hello', service.folder);
  await page.runNextTool(readsNotes);
  await page.approveNext();
  await page.runNextTool(async () => ({ ok: true, result: { status: 'completed', output: 'Created' } }));
  const { run_id, seq: last } = await page.next('run.completed');
  const newest = await api(`/runs/${run_id}/events?tool_calls=1`);
  expect(newest).toMatchObject({ last_seq: last, has_more: true });
  expect(newest.items[0]).toMatchObject({ type: 'tool.exec_request', seq: newest.oldest_seq });
  const before = await api(`/runs/${run_id}/events?tool_calls=300&before_seq=${newest.oldest_seq}`);
  expect(before).toMatchObject({ last_seq: newest.oldest_seq - 1, has_more: false, oldest_seq: 1 });
});

test.each([
  ['a wrong token', { token: 'wrong' }, 4401],
  ['no machine', { machine_id: '' }, 4400],
])('a socket with %s is refused permanently', async (_, query, code) => {
  expect(await (await service.openChat(chat, anna, query)).closeCode()).toBe(code);
});
