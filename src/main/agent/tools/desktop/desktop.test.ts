import { writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test, vi } from 'vitest';
import { posixTest } from '../../../../shell/testing/systems';
import { pngOf } from '../../../os/accessibility/testing/installHelper';
import type { RunProcessOptions } from '../../../os/process';
import { chunksOf, openAgent } from '../../testing/openAgent';
import { temporaryFolder } from '../../testing/temporaryFolder';
import { scriptToolOutput } from './runScript';

type Answer = { readonly exit_code?: number; readonly stdout?: string; readonly stderr?: string };

/** Starts an agent whose programs all return the same result, or a result for each call. */
function open(platform: NodeJS.Platform, answer: Answer | ((options: RunProcessOptions) => Answer) = {}) {
  const runs: RunProcessOptions[] = [];
  const opened = openAgent(
    {
      async runProcess(options) {
        runs.push(options);
        const output = typeof answer === 'function' ? answer(options) : answer;
        return { stdout: '', stderr: '', exit_code: 0, timed_out: false, pid: 1, ...output };
      },
    },
    platform,
  );
  const use = async (name: string, args: object) => {
    const result = await opened.call('function', { name, arguments: args });
    return result.ok ? result.result : result.error.message;
  };
  const shown = () =>
    chunksOf(opened.window)
      .map(({ data }) => data)
      .join('');
  const target = () => opened.window.page.pushed.findLast(([key]) => key === 'COMPUTER_STATE')?.[1];
  return { ...opened, runs, use, shown, target };
}

test('opens a file in its default program, on Linux even if another one is named', async () => {
  const { use, shell, home } = open('linux');
  const plan = join(home, 'plan.pdf');
  writeFileSync(plan, '');
  expect(await use('open_in_app', { path: 'plan.pdf' })).toEqual({ output: { ok: true } });
  expect(await use('open_app', { path: '~/plan.pdf', app: 'Viewer' })).toEqual({ output: { ok: true } });
  expect(shell.openedPaths).toEqual([plan, plan]);
  expect(await use('open_in_app', { path: 'gone.pdf' })).toEqual({
    output: { ok: false, error: `Path does not exist: ${join(home, 'gone.pdf')}` },
  });
  expect(await use('open_in_app', { app: 'Viewer' })).toMatch(/^not_supported: .* not available on linux$/);
  expect(await use('open_in_app', { app: ' ' })).toBe('open_in_app: provide "path", "app" or both');
});

test('starts a program with the file and shows its name to the user', async () => {
  const mac = open('darwin');
  const plan = join(mac.home, "Ada’s plan';.pdf");
  writeFileSync(plan, '');
  expect(await mac.use('open_in_app', { app: 'Preview', path: plan })).toEqual({ output: { ok: true } });
  expect(mac.runs).toMatchObject([{ file: 'open', args: ['-a', 'Preview', plan] }]);
  expect(mac.target()).toMatchObject({ target_app: 'Preview' });

  const windows = open('win32', { stdout: '4711\r\n' });
  expect(await windows.use('open_in_app', { app: "Plans'; calc", path: plan })).toEqual({
    output: { ok: true, pid: 4711 },
  });
  // Neither name may be interpreted as code.
  expect(windows.runs[0]?.stdin).not.toMatch(/calc|Ada/);

  const failing = open('darwin', { exit_code: 1 });
  expect(await failing.use('open_in_app', { app: 'Nothing' })).toEqual({
    output: { ok: false, error: 'open exited with 1' },
  });
  expect(failing.target()).toBeUndefined();
});

const ROOF = { id: '9:0', app: 'Plans', title: 'Roof', bounds: { x: 0, y: 0, width: 40, height: 30 } };

test('lists, focuses and captures the windows of a Mac', async () => {
  const sizes = [
    { id: 51, title: 'Roof plan', width: 40, height: 30 },
    { id: 52, title: 'Roof', width: 20, height: 15 },
    { id: 53, title: '', width: 40, height: 30 },
  ];
  const { use, shown, target } = open('darwin', ({ file, args = [], stdin = '' }) => {
    if (stdin.includes('AXIsProcessTrusted')) return { stdout: 'true' };
    if (stdin.includes('CGPreflight')) return { stdout: 'granted' };
    if (stdin.includes('AXRaise')) return { stdout: 'Plans' };
    if (file === 'osascript') return { stdout: JSON.stringify([ROOF]) };
    if (file.endsWith('screencapture')) writeFileSync(args.at(-1) ?? '', pngOf(40, 30, 255));
    if (args[0] === 'windows') return { stdout: JSON.stringify({ windows: sizes }) };
    return { stdout: '{"width":40,"height":30}' };
  });
  expect(await use('list_windows', {})).toMatchObject({ output: { windows: [{ id: '9:0' }] } });
  expect(await use('focus_window', { id: '9:0' })).toEqual({ output: { ok: true } });
  expect(target()).toMatchObject({ target_app: 'Plans' });
  expect(await use('screenshot_window', { id: ' 9:0 ' })).toMatchObject({
    output: { width: 20, height: 15, scale: 1, window_id: 52, pixel_width: 40, pixel_height: 30 },
    images: [expect.any(String)],
  });
  expect(await use('screenshot_window', { id: '9:1' })).toContain('no window with id "9:1"');
  expect(shown()).toContain(
    'ƒ list_windows → 1 window(s)\r\nƒ focus_window 9:0\r\nƒ screenshot_window 9:0\r\n',
  );
});

test('a window of a Mac keeps its id when another one is brought to the front', async () => {
  const bounds = { x: 0, y: 25, width: 40, height: 30 };
  /** Windows of one program from front to back, with their ids for captures. */
  const windows = [
    { id: 51, title: 'Plan A' },
    { id: 52, title: 'Plan B' },
  ];
  let minimized = 0;
  const { use } = open('darwin', ({ file, args = [], stdin = '' }) => {
    if (stdin.includes('AXIsProcessTrusted')) return { stdout: 'true' };
    if (stdin.includes('CGPreflight')) return { stdout: 'granted' };
    const raised = /"AXRaise" of window (\d)/.exec(stdin)?.[1];
    if (raised) windows.unshift(...windows.splice(Number(raised) - 1, 1));
    if (file === 'osascript') {
      return {
        stdout: JSON.stringify(
          windows.map(({ title }, index) => ({ id: `9:${index}`, app: 'Plans', title, bounds })),
        ),
      };
    }
    if (file.endsWith('screencapture')) writeFileSync(args.at(-1) ?? '', pngOf(40, 30, 255));
    if (args[0] !== 'windows') return { stdout: '{"width":40,"height":30}' };
    const onScreen = windows.filter(({ id }) => id !== minimized);
    return { stdout: JSON.stringify({ windows: onScreen.map((window) => ({ ...window, ...bounds })) }) };
  });
  await use('list_windows', {});
  for (const [id, window_id] of [
    ['9:1', 52],
    ['9:0', 51],
    ['9:1', 52],
  ] as const) {
    await use('focus_window', { id });
    expect(windows[0]?.id).toBe(window_id);
    expect(await use('screenshot_window', { id })).toMatchObject({ output: { window_id } });
  }

  minimized = 52;
  expect(await use('screenshot_window', { id: '9:1' })).toContain('“Plan B” isn’t on the screen.');
  // A new title may mean another document.
  windows[0] = { id: 52, title: 'Plan C' };
  expect(await use('focus_window', { id: '9:1' })).toContain('no window with id "9:1"');
  expect(await use('list_windows', {})).toMatchObject({
    output: { windows: [{ id: '9:2', title: 'Plan C' }, { id: '9:0' }] },
  });
});

posixTest('a script runs in the chat’s folder, and the user sees its first line and output', async () => {
  const bin = temporaryFolder();
  writeFileSync(join(bin, 'osascript'), '#!/bin/sh\npwd; cat; echo done >&2; exit 3\n', { mode: 0o755 });
  vi.stubEnv('PATH', `${bin}:${process.env.PATH}`);
  const { use, shown, home } = open('darwin');
  vi.unstubAllEnvs();
  const script = '\n tell application "Plans"\nend tell';
  expect(await use('run_applescript', { script })).toEqual({
    output: { stdout: `${home}\n${script}\n`, stderr: 'done\n', exit_code: 3, timed_out: false },
  });
  expect(shown()).toMatch(/^\$ osascript tell application "Plans" … \(\+2 lines\)\r\n/);
  expect(shown()).toMatch(/↳ exit 3\r\n$/);
  expect(await use('run_powershell', { script })).toBe(
    'not_supported: run_powershell is only available on win32 (this machine is darwin)',
  );
  expect(await use('run_applescript', { script, timeout_ms: 'soon' })).toContain(
    '"timeout_ms" must be a number',
  );
});

posixTest('the kill switch ends a running script and refuses the next one', async () => {
  const bin = temporaryFolder();
  writeFileSync(join(bin, 'osascript'), '#!/bin/sh\necho begun; exec sleep 60\n', { mode: 0o755 });
  vi.stubEnv('PATH', `${bin}:${process.env.PATH}`);
  const { use, shown, shell } = open('darwin');
  vi.unstubAllEnvs();
  const running = use('run_applescript', { script: 'click' });
  await vi.waitFor(() => expect(shown()).toContain('begun'));
  shell.displays.pointer = { x: 0, y: 0 };
  expect(await running).not.toMatchObject({ output: { exit_code: 0 } });
  for (const name of ['run_applescript', 'focus_window']) {
    expect(await use(name, { script: 'click', id: '9:0' })).toBe('Kill switch armed');
  }
});

test('a timeout is reported at the end of a script’s error output', () => {
  const end = { stdout: 'a', stderr: 'b', outcome: { type: 'timeout' } } as const;
  expect(scriptToolOutput(end, 1000)).toEqual({
    stdout: 'a',
    stderr: 'b\nTimed out after 1000 ms',
    exit_code: 124,
    timed_out: true,
  });
});
