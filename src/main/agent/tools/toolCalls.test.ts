import { existsSync, readdirSync, readFileSync, writeFileSync } from 'node:fs';
import fs from 'node:fs/promises';
import { join } from 'node:path';
import { afterEach, describe, expect, onTestFinished, test, vi } from 'vitest';
import type { ToolExecRequest, ToolExecResult } from '../../../shared/records/tools';
import { posixTest } from '../../../shell/testing/systems';
import { createProjectRoots } from '../../projectFolders/projectRoots';
import { SettingsStore } from '../../settings';
import { openAgent } from '../testing/openAgent';
import { ToolResultCache } from './toolResultCache';

afterEach(() => void vi.useRealTimers());

posixTest('a call that is sent twice runs once', async () => {
  const { call, home } = openAgent();
  const commands = ['echo ran | tee -a runs'];
  const relay = (payload: Record<string, unknown> = { commands, timeout_ms: 9000 }) =>
    call('shell_call', payload, { call_id: 'same' });
  const [first, second] = await Promise.all([relay(), relay({ timeout_ms: 9000, commands })]);
  expect(first).toMatchObject({ ok: true, result: { output: [{ stdout: 'ran\n' }] } });
  expect(second).toBe(first);
  expect(await relay()).toBe(first);
  expect(readFileSync(join(home, 'runs'), 'utf8')).toBe('ran\n');
});

posixTest('another command with the same call id runs as well', async () => {
  const { call } = openAgent();
  const echo = (text: string) => call('shell_call', { commands: [`echo ${text}`] }, { call_id: 'same' });
  expect([await echo('one'), await echo('two')]).toMatchObject([
    { result: { output: [{ stdout: 'one\n' }] } },
    { result: { output: [{ stdout: 'two\n' }] } },
  ]);
});

test.each([
  ['foo', {}, 'unsupported_kind', 'Unsupported tool kind: foo'],
  ['shell_call', { commands: [] }, 'exec_failed', 'shell_call without commands'],
  ['function', null, 'exec_failed', 'The tool call has no payload.'],
  ['function', { name: ' ' }, 'unsupported_kind', 'Unknown function <empty>'],
  ['function', { name: 'toString' }, 'unsupported_kind', 'Unknown function toString'],
  ['function', { name: 'list_dir' }, 'exec_failed', 'list_dir: missing required string argument "path"'],
  ['function', { name: ' look_at_model ' }, 'exec_failed', 'look_at_model: model is required'],
])('%s %j returns an error with the reason', async (kind, payload, code, message) => {
  const { call } = openAgent();
  const answer = await call(kind, payload as Record<string, unknown>); // The service may send any value.
  expect(answer).toEqual({ ok: false, error: { code, message: expect.stringMatching(message) } });
});

test('a context without roots gets those that were chosen for its project, even after a restart', async () => {
  const { agent, home } = openAgent();
  const { projectRoots } = agent.services;
  const context = { project_id: 'p.1', roots: [], run_id: 'r', chat_id: 'c' };
  const listed = [home, '', join(home, 'x', '..'), join(home, 'plans')];
  projectRoots.choose('p.2', home);
  expect(projectRoots.set('p.1', listed)).toEqual([]);
  projectRoots.choose('p.1', home);
  projectRoots.choose('p.1', join(home, 'plans'));
  expect(projectRoots.set('p.1', [...listed, '/private'])).toEqual([home, home, join(home, 'plans')]);
  expect(agent.withProjectRoots(context).roots).toEqual([home, join(home, 'plans')]);
  expect(agent.withProjectRoots({ ...context, project_id: null }).roots).toEqual([]);
  const later = createProjectRoots(new SettingsStore(join(home, 'settings')));
  expect(later.get('p.1')).toEqual([home, join(home, 'plans')]);
});

posixTest(
  'a folder on an unreachable server only affects calls that need it',
  async () => {
    const { call, home } = openAgent();
    writeFileSync(join(home, 'a.txt'), 'local');
    const stat = fs.stat;
    const server = '/mnt/office';
    const spy = vi
      .spyOn(fs, 'stat')
      .mockImplementation(((path: string, ...rest: []) =>
        path.startsWith(server) ? new Promise(() => {}) : stat(path, ...rest)) as typeof fs.stat);
    onTestFinished(() => spy.mockRestore());
    const roots = [home, `${server}/plan.pdf`, `${server}/old/b.pdf`];
    const read = (path: string, context = {}) =>
      call('function', { name: 'read_file', arguments: { path } }, { roots, ...context });
    expect(await read('a.txt')).toMatchObject({ ok: true });
    const startedAt = performance.now();
    expect(await read(join(home, 'a.txt'))).toMatchObject({ ok: true });
    expect(await call('shell_call', { commands: ['echo hi'] }, { roots })).toMatchObject({ ok: true });
    const error = { message: `${roots[1]} doesn’t respond. Its server or disk can’t be reached.` };
    expect(await read(`${server}/plan.pdf`)).toMatchObject({ ok: false, error });
    // Without any folder, the agent of a project could use the whole home folder.
    expect(await read(join(home, 'a.txt'), { roots: roots.slice(1), project_id: 'p' })).toMatchObject({
      ok: false,
      error,
    });
    // Relative paths start from the first folder.
    expect(await read('a.txt', { roots: [...roots].reverse() })).toMatchObject({ ok: true });
    expect(await read('a.txt', { roots: [join(home, 'a.txt'), `${server}/House 1.OG`, home] })).toMatchObject(
      {
        ok: false,
        error: { message: expect.stringContaining(`${server}/House 1.OG doesn’t respond`) },
      },
    );
    expect(performance.now() - startedAt).toBeLessThan(2000);
    // One query for the server, and one that checks whether only a link on it doesn't respond.
    expect(spy.mock.calls.filter(([path]) => String(path).startsWith(server))).toHaveLength(2);
  },
  20_000,
);

const MIB = 1024 * 1024;
const picture = (call_id: string, name = 'view_image'): ToolExecRequest => ({
  call_id,
  kind: 'function',
  payload: { name },
  ctx: { project_id: null, roots: [], run_id: 'r', chat_id: 'c' },
});

test('results are removed after ten minutes, and large images when they exceed the limit', async () => {
  vi.useFakeTimers();
  const cache = new ToolResultCache();
  const ran: string[] = [];
  const ask = (request: ToolExecRequest, mib: number) =>
    cache.resultOf(request, async (): Promise<ToolExecResult> => {
      ran.push(request.call_id);
      return { ok: true, result: { output: 'x'.repeat(mib * MIB), images: ['x'.repeat(mib * MIB)] } };
    });
  await ask(picture('text', 'list_dir'), 70);
  await ask(picture('old'), 40);
  await ask(picture('new'), 30);
  for (const [id, name] of [['new'], ['text', 'list_dir'], ['old']] as const) await ask(picture(id, name), 1);
  expect(ran).toEqual(['text', 'old', 'new', 'old']);

  await vi.advanceTimersByTimeAsync(599_999);
  await ask(picture('new'), 1);
  expect(ran).toHaveLength(4);
  await vi.advanceTimersByTimeAsync(1);
  await ask(picture('new'), 1);
  expect(ran.at(-1)).toBe('new');
  cache.clear();
});

describe('after a crash', () => {
  const asked = (call_id: string) => ({ call_id, run_id: 'long' });

  posixTest('calls that have started don’t run again, and only their hashes are on the disk', async () => {
    const { agent, call, home } = openAgent();
    const append = { commands: ['echo secret | tee -a runs; if [ $(wc -l < runs) = 2 ]; then sleep 60; fi'] };
    expect(await call('shell_call', append, asked('done'))).toMatchObject({ ok: true });
    const broken = call('shell_call', append, asked('broken'));
    await expect.poll(() => readFileSync(join(home, 'runs'), 'utf8')).toBe('secret\nsecret\n');

    const next = openAgent({ userData: join(home, 'settings') });
    for (const id of ['done', 'broken']) {
      expect(await next.call('shell_call', append, asked(id))).toMatchObject({
        ok: false,
        error: { message: expect.stringMatching(/^The result got lost/) },
      });
    }
    expect(existsSync(join(next.home, 'runs'))).toBe(false);
    agent.cancelRunChildren();
    await broken;
    const folder = join(home, 'settings', 'tool-calls');
    const calls = readdirSync(folder).map((name) => [name, readFileSync(join(folder, name), 'utf8')]);
    expect(calls).toEqual(Array.from({ length: 2 }, () => [expect.stringMatching(/^[\da-f]{64}$/), '']));
  });

  test('read-only calls run again', async () => {
    const { call, home } = openAgent();
    const list = { name: 'list_dir', arguments: { path: home } };
    await call('function', list, asked('list'));
    writeFileSync(join(home, 'later.txt'), '');
    const next = openAgent({ userData: join(home, 'settings') });
    const { result } = (await next.call('function', list, { ...asked('list'), roots: [home] })) as {
      readonly result?: unknown;
    };
    expect(JSON.stringify(result)).toContain('later.txt');
  });
});
