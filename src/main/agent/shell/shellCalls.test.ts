import { existsSync, mkdirSync, readFileSync, symlinkSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test, vi } from 'vitest';
import { Notice } from '../../../shared/lifecycle';
import type { ShellCallResult, ToolExecResult } from '../../../shared/records/tools';
import { posixTest } from '../../../shell/testing/systems';
import { isRunning } from '../../os/testing/isRunning';
import { currentToolContext } from '../../os/toolContext';
import { ToolError } from '../../os/toolError';
import { chunksOf, openAgent } from '../testing/openAgent';

function outputOf(answer: ToolExecResult): ShellCallResult['output'] {
  if (!answer.ok) throw new Error(answer.error.message);
  return (answer.result as ShellCallResult).output; // All calls in this file are shell calls.
}

const exited = (exit_code: number) => ({ type: 'exit', exit_code });

posixTest('runs all commands and sends their output to the page before the result', async () => {
  const { run, window } = openAgent();
  const output = outputOf(await run('echo one; echo two; exit 2', 'printf three >&2; kill $$'));
  expect(output).toEqual([
    { stdout: 'one\ntwo\n', stderr: '', outcome: exited(2) },
    { stdout: '', stderr: 'three', outcome: exited(143) },
  ]);
  const chunks = chunksOf(window);
  expect(chunks.map(({ data }) => data).join('')).toBe(
    '$ echo one; echo two; exit 2\r\none\r\ntwo\r\n↳ exit 2\r\n$ printf three >&2; kill $$\r\nthree↳ exit 143\r\n',
  );
  expect(chunks.filter(({ command }) => command).map(({ command }) => command)).toEqual([
    'echo one; echo two; exit 2',
    'printf three >&2; kill $$',
  ]);
});

posixTest('a character that arrives in two chunks is decoded correctly', async () => {
  const { run, window } = openAgent();
  const [record] = outputOf(await run("printf '\\xe2\\x82'; sleep 0.1; printf '\\xac'"));
  expect(record?.stdout).toBe('€');
  expect(chunksOf(window).some(({ data }) => data === '€')).toBe(true);
});

posixTest('a command that times out is killed with its child processes', async () => {
  const { call, window, home } = openAgent();
  const commands = ['sleep 60 & echo $! > pid; echo begun; wait', 'echo next'];
  const [late, next] = outputOf(await call('shell_call', { commands, timeout_ms: 1000 }));
  expect(late).toEqual({ stdout: 'begun\n', stderr: '', outcome: { type: 'timeout' } });
  expect(next?.stdout).toBe('next\n');
  const shown = chunksOf(window).map(({ data }) => data);
  expect(shown.join('')).toContain('begun\r\n⏱ Timed out after 1000 ms\r\n$ echo next');
  await vi.waitFor(() => expect(isRunning(Number(readFileSync(join(home, 'pid'), 'utf8')))).toBe(false));
});

posixTest('stopping a run prevents its next commands and doesn’t affect other runs', async () => {
  const { agent, run, call, home } = openAgent();
  const stopped = run('echo first', 'touch running; sleep 60', 'touch too-late');
  const other = call('shell_call', { commands: ['sleep 0.5; echo done'] }, { run_id: 'run_2' });
  await vi.waitFor(() => expect(existsSync(join(home, 'running'))).toBe(true));
  expect(agent.services.shells.hasRunningShells()).toBe(true);
  agent.cancelRunChildren('run_1');

  expect(outputOf(await stopped).map(({ outcome }) => outcome)).toEqual([exited(0), exited(137)]);
  expect(await run('touch too-late')).toMatchObject({ ok: false, error: { code: 'cancelled' } });
  expect(outputOf(await other)[0]?.stdout).toBe('done\n');
  expect(existsSync(join(home, 'too-late'))).toBe(false);
  expect(agent.services.shells.hasRunningShells()).toBe(false);
});

posixTest('a command doesn’t begin if its run stops while the working folder is checked', async () => {
  const { agent, home, window } = openAgent();
  const context = { project_id: null, roots: [home], run_id: 'run_1', chat_id: 'chat_1' };
  const commands = ['touch too-late'];
  const starting = agent.services.shells.runShellCall({ commands }, context, window, 'call_1');
  agent.cancelRunChildren('run_1');
  await expect(starting).rejects.toThrow('The run was stopped.');
  expect(existsSync(join(home, 'too-late'))).toBe(false);
});

const SERVER = 'trap "" TERM; while sleep 0.05; do echo tick; echo >> ticks; done';

posixTest.each([
  ['running', `(${SERVER})`],
  // Only Linux has `setsid` and reports which processes run in a separate session.
  ...(process.platform === 'linux' ? [['in a session apart', `setsid sh -c '${SERVER}'`]] : []),
])('processes that a command leaves %s continue until the app quits', async (_where, server) => {
  const { run, home, owner } = openAgent();
  const [record] = outputOf(await run(`${server} & echo $! > pid; sleep 0.2; echo done`));
  expect(record).toMatchObject({ stdout: expect.stringContaining('done\n'), outcome: exited(0) });

  const pid = Number(readFileSync(join(home, 'pid'), 'utf8'));
  const ticks = () => readFileSync(join(home, 'ticks')).length;
  const before = ticks();
  await vi.waitFor(() => expect(ticks()).toBeGreaterThan(before + 3));
  expect(isRunning(pid)).toBe(true);
  const running = run('touch running; sleep 60', 'touch too-late');
  await vi.waitFor(() => expect(existsSync(join(home, 'running'))).toBe(true));
  owner.end();
  expect(outputOf(await running)).toHaveLength(1);
  expect(await run('touch too-late')).toMatchObject({ ok: false, error: { code: 'cancelled' } });
  // The process ignores the request to terminate, so ending it takes longer.
  await vi.waitFor(() => expect(isRunning(pid)).toBe(false));
  expect(existsSync(join(home, 'too-late'))).toBe(false);
});

// Only Linux reports which processes run in a separate session.
test.runIf(process.platform === 'linux')(
  'the commands of a completed run go on and are listed, until a stop ends them with all their processes',
  async () => {
    const { agent, run, home, window } = openAgent();
    const command = `setsid sh -c 'while sleep 0.05; do echo >> ticks; done' & touch running; sleep 60`;
    const running = run(command);
    await vi.waitFor(() => expect(existsSync(join(home, 'ticks'))).toBe(true));
    const { TOOL_RUN_ENDED, TOOL_JOBS } = agent.handlers;
    const caller = { window, page: window.page };
    expect(TOOL_JOBS(caller)).toEqual([]);
    TOOL_RUN_ENDED(caller, 'run_1');
    expect(TOOL_JOBS(caller)).toEqual([{ run_id: 'run_1', command }]);
    expect(window.page.pushed.at(-1)).toEqual(['TOOL_JOBS_CHANGED', TOOL_JOBS(caller)]);
    expect(await run('touch too-late')).toMatchObject({ ok: false, error: { code: 'cancelled' } });

    agent.cancelRunChildren('run_1');
    expect(outputOf(await running)).toMatchObject([{ outcome: exited(137) }]);
    await vi.waitFor(() => expect(window.page.pushed.at(-1)).toEqual(['TOOL_JOBS_CHANGED', []]), 5000);
    const ticks = () => readFileSync(join(home, 'ticks')).length;
    const before = ticks();
    await new Promise((rest) => setTimeout(rest, 200));
    expect(ticks()).toBe(before);
  },
);

posixTest('a command ends when no page has shown its run for a while, unless the run has ended', async () => {
  const onAbandoned = new Notice<[runId: string]>();
  const runs = { anyRunsActive: () => false, windowShowing: () => null, onAbandoned };
  const { agent, call, window } = openAgent({ runs });
  const start = (run_id: string) => call('shell_call', { commands: ['sleep 60'] }, { run_id });
  const lost = start('lost');
  const completed = start('completed');
  await vi.waitFor(() => expect(chunksOf(window)).toHaveLength(2));
  agent.handlers.TOOL_RUN_ENDED({ window, page: window.page }, 'completed');
  for (const id of ['completed', 'lost']) onAbandoned.emit(id);
  expect(outputOf(await lost)).toMatchObject([{ outcome: exited(137) }]);
  expect(agent.services.shells.jobs()).toEqual([{ run_id: 'completed', command: 'sleep 60' }]);
  agent.cancelRunChildren();
  await completed;
});

posixTest('a command is killed when its window closes', async () => {
  const { run, window, home } = openAgent();
  const running = run('touch running; sleep 60', 'touch too-late');
  await vi.waitFor(() => expect(existsSync(join(home, 'running'))).toBe(true));
  window.destroy();
  expect(outputOf(await running).map(({ outcome }) => outcome)).toEqual([exited(137)]);
});

posixTest('commands run in the first folder that exists', async () => {
  const { call, home, agent } = openAgent();
  mkdirSync(join(home, 'project', 'plans'), { recursive: true });
  writeFileSync(join(home, 'attached.pdf'), '');
  const gone = [join(home, 'deleted'), join(home, 'attached.pdf')];
  const project = join(home, 'project');
  const folderFor = async (roots: readonly string[], working_directory?: string) => {
    const answer = await call('shell_call', { commands: ['pwd'], working_directory }, { roots });
    return outputOf(answer)[0]?.stdout.trim();
  };
  expect(await folderFor(gone)).toBe(home);
  const { root } = await agent.services.workspaces.ensureChatWorkspace('chat_1');
  expect(await folderFor(gone)).toBe(root);
  expect(await folderFor([...gone, project])).toBe(project);
  expect(await folderFor([project], 'plans')).toBe(join(project, 'plans'));
  const subagent = join(root, 'subagents', 'sub_1');
  expect(await folderFor([project], subagent)).toBe(subagent);
  expect(await folderFor([project, root], '/sub_1')).toBe(subagent);
  expect(await folderFor([project], '~/project/plans')).toBe(join(project, 'plans'));
  expect(await folderFor([project], '$HOME')).toBe(home);
  // File tools use the path under which the user opened the project, so shells must report the same path.
  symlinkSync(project, join(home, 'link'));
  expect(await folderFor([join(home, 'link')])).toBe(join(home, 'link'));
  await expect(folderFor([project], 'no-such-folder')).rejects.toThrow('does not exist');
});

posixTest('a command whose folder was moved reports where it runs instead', async () => {
  const { call, home } = openAgent();
  const moved = join(home, 'project');
  const answer = await call('shell_call', { commands: ['pwd', 'pwd'] }, { roots: [moved] });
  const notice = `${moved} does not exist any more, so this runs in ${home}.\n`;
  expect(outputOf(answer).map(({ stderr }) => stderr)).toEqual([notice, '']);
});

posixTest('a command can’t run in a folder that the last one has deleted, and says so', async () => {
  const { call, home } = openAgent();
  const project = join(home, 'project');
  mkdirSync(project);
  const answer = await call('shell_call', { commands: ['rmdir "$PWD"', 'ls'] }, { roots: [project] });
  expect(outputOf(answer)[1]?.stderr).toBe(`The folder ${project} does not exist any more.`);
});

posixTest('a slow page doesn’t block a command and gets the end of its output', async () => {
  const { run, window } = openAgent();
  Object.assign(window.page, { backlog: 100_000_000 });
  const [record] = outputOf(await run('seq 1000000; echo FATAL: no space left'));
  expect(record?.stdout).toMatch(
    /^1\n2\n[\d\s]+\n…\[truncated 687\d+ chars\]…\n[\d\s]+\n1000000\nFATAL: no space left\n$/,
  );
  const shown = chunksOf(window)
    .map(({ data }) => data)
    .join('');
  expect(shown).toMatch(/\r\n1000000\r\nFATAL: no space left\r\n↳ exit 0\r\n$/);
  expect(shown.length).toBeGreaterThan(300_000);
  expect(shown.length).toBeLessThan(600_000);
});

test('requests the screen permission before a command that captures the screen', async () => {
  const asked: unknown[] = [];
  const { call, agent } = openAgent({}, 'win32');
  const { permissions } = agent.services.desktop;
  vi.spyOn(permissions, 'ensurePermissions').mockImplementation(async (needed) => {
    asked.push([needed, currentToolContext()?.callId]);
    throw new ToolError('permission_denied', 'Declined.');
  });
  const commands = ['echo harmless', 'dolva-capture-window.ps1', 'echo never'];
  expect(await call('shell_call', { commands }, { call_id: 'shot' })).toEqual({
    ok: false,
    error: { code: 'permission_denied', message: 'Declined.' },
  });
  expect(asked).toEqual([[{ screen: true }, 'shot']]);
  expect(agent.services.shells.hasRunningShells()).toBe(false);
});
