import { existsSync, rmSync, writeFileSync } from 'node:fs';
import { dirname, join } from 'node:path';
import { expect, test, vi } from 'vitest';
import { ScriptedShell } from '../../../shell/scripted/ScriptedShell';
import { temporaryFolder } from '../../agent/testing/temporaryFolder';
import type { ProcessResult, RunProcess } from '../process';
import { installHelper, pngOf, runHelper } from './testing/installHelper';
import { createWindowHelper, type WindowHelper } from './windowHelper';

const quiet = () => vi.spyOn(console, 'warn').mockImplementation(() => {});

const appIn = (resources: string, packaged: boolean) =>
  new ScriptedShell({ folders: { resources }, packaged }).app;

/** Creates a helper for a packaged app, with a program in its resources that prints prepared results. */
function openHelper(
  platform: NodeJS.Platform,
  { run = runHelper, packaged = true, env = {} }: { run?: RunProcess; packaged?: boolean; env?: object } = {},
) {
  const folder = temporaryFolder();
  const ax = packaged ? join(folder, 'ax') : join(folder, 'native', 'ax-helper', 'build');
  const name = platform === 'win32' ? 'dolva-ax.exe' : 'dolva-ax';
  installHelper(ax, name);
  const calls: (readonly string[])[] = [];
  const helper = createWindowHelper({
    platform,
    runProcess: (options) => {
      calls.push(options.args ?? []);
      return run(options);
    },
    app: appIn(folder, packaged),
    codeFolder: join(folder, 'dist', 'main'),
    env: { PATH: '/usr/bin', ...env },
  });
  return { helper, calls, ax, answer: (answers: object) => installHelper(ax, name, { ...answers }) };
}

const FRAME = { x: 10, y: 20, width: 800, height: 600 };
const WINDOW = { id: 31, owner: 'Plan', ...FRAME };

test('each verb passes its arguments and parses the response', async () => {
  const { helper, calls } = openHelper('win32');
  const verbs: readonly [answer: Promise<unknown>, args: string, expected: unknown][] = [
    [
      helper.resolveApp('Plan.app', 5),
      'resolve --app Plan.app --skip-pid 5',
      { bundleId: 'org.plan', name: 'Plan', pid: 7, windows: [{ ...WINDOW, pid: 0, title: '' }] },
    ],
    [
      helper.helperWindows({ owner: 'Plan' }),
      'windows --owner Plan',
      [{ ...WINDOW, pid: 7, title: 'House' }],
    ],
    [
      helper.controlTree(31),
      'tree --window 31',
      {
        frame: FRAME,
        elements: [{ index: 0, role: 'AXButton', title: 'Save', description: 'Saves the plan', ...FRAME }],
      },
    ],
    [
      helper.pressWindowControl({ windowId: 31, elementIndex: 0, x: 5, expected: 'Save' }),
      'press --window 31 --index 0 --expected Save',
      { pressed: 'Invoke', role: 'AXButton', title: 'Save', index: 3, focused: true, windowId: 32 },
    ],
    [
      helper.processIntegrity(7),
      'integrity --pid 7',
      { pid: 7, exists: true, integrity: 'high', self: 'medium', elevatedSelf: false, blocked: true },
    ],
    [
      helper.helperProbe(),
      'probe',
      { uia: true, capture: 'ok', captureError: '', inputDesktop: true, elevatedSelf: false },
    ],
  ];
  for (const [index, [answer, args, expected]] of verbs.entries()) {
    expect(await answer, args).toEqual(expected);
    expect(calls[index]?.join(' ')).toBe(args);
  }
});

test('distinguishes missing permissions from other errors', async () => {
  let result: Partial<ProcessResult> = {};
  const { helper } = openHelper('darwin', {
    run: async () => ({ stdout: '', stderr: '', exit_code: 0, timed_out: false, pid: 1, ...result }),
  });
  const cases: readonly [Partial<ProcessResult>, code: string, message: string][] = [
    [{ stdout: '{"ok":false,"error":"AXPress failed"}' }, 'permission_denied', 'AXPress failed'],
    [{ stdout: '{}', stderr: 'Not Trusted\n', exit_code: 1 }, 'permission_denied', 'Not Trusted'],
    [{ stdout: '{"ok":false,"error":"no such window"}' }, 'exec_failed', 'no such window'],
    [{ stdout: '{"windows": [' }, 'exec_failed', '{"windows": ['],
    [{ stdout: '{"windows": }' }, 'exec_failed', 'window helper returned invalid JSON'],
    [{ exit_code: 124, timed_out: true }, 'exec_failed', 'The window helper didn’t respond in time.'],
  ];
  for (const [given, code, message] of cases) {
    result = given;
    await expect(helper.helperWindows({}), message).rejects.toMatchObject({ code, message });
  }
  // The last result is a timeout, after which the control may have been pressed.
  await expect(helper.pressWindowControl({ windowId: 1, elementIndex: 2 })).rejects.toThrow(
    'Take a screenshot before you press again.',
  );
});

test('reports why app control isn’t available', async () => {
  const warned = quiet();
  const failureOf = (platform: NodeJS.Platform) => {
    const { helper, ax } = openHelper(platform);
    rmSync(ax, { recursive: true });
    expect(helper.helperEnvironment()).toEqual({});
    return helper.helperCaptureWindow(1).catch(({ code, message }) => `${code} ${message}`);
  };
  expect(await failureOf('win32')).toMatch(/^exec_failed not_supported: .*dolva-ax.exe\) is not built/);
  expect(await failureOf('darwin')).toMatch(/^exec_failed not_supported: this build of Dolva can’t see/);
  expect(warned.mock.calls.map(([text]) => text)).toEqual(Array(2).fill('[ax] window helper not found in'));
  expect(await failureOf('linux')).toMatch(/need macOS or Windows$/);
  expect(warned).toHaveBeenCalledTimes(2);
});

test('a packaged app runs only the helper in its resources', () => {
  quiet();
  const built = openHelper('darwin', { packaged: false });
  expect(built.helper.helperExecutable()).toBe(join(built.ax, 'dolva-ax'));
  writeFileSync(join(built.ax, 'dolva-ax-swift'), '');
  expect(built.helper.helperExecutable()).toBe(join(built.ax, 'dolva-ax-swift'));

  const shipped = createWindowHelper({
    platform: 'darwin',
    runProcess: runHelper,
    app: appIn('/nowhere', true),
    codeFolder: built.ax,
    workingFolder: join(built.ax, '..', '..', '..'),
  });
  expect(shipped.helperExecutable()).toBeNull();
});

test('commands get the path of the helper', () => {
  const files = (platform: NodeJS.Platform, script: string) => {
    const { helper, ax } = openHelper(platform);
    writeFileSync(join(ax, script), '');
    return { environment: helper.helperEnvironment(), ax };
  };
  const windows = files('win32', 'dolva-capture-window.ps1');
  expect(windows.environment).toEqual({
    DOLVA_AX: join(windows.ax, 'dolva-ax.exe'),
    DOLVA_CAPTURE_WINDOW: join(windows.ax, 'dolva-capture-window.ps1'),
  });
  expect(files('darwin', 'dolva-capture-window').environment.PATH).toMatch(/[\\/]ax:\/usr\/bin$/);
});

async function captureWith(helper: WindowHelper) {
  const { image, ...size } = await helper.helperCaptureWindow(31);
  return { ...size, pixel: [...image.pixels.subarray(0, 4)] };
}

test('Windows captures through the helper', async () => {
  const { helper, calls, ax } = openHelper('win32');
  const pixel = [200, 100, 50, 255];
  expect(await captureWith(helper)).toEqual({ pixelWidth: 4, pixelHeight: 2, pixel });
  const file = calls[0]?.at(-1) ?? '';
  expect(calls[0]).toEqual(['capture', '--window', '31', '--out', file]);
  expect(existsSync(dirname(file))).toBe(false);

  for (const picture of [pngOf(4, 2, 8), 'no picture']) {
    writeFileSync(join(ax, 'window.png'), picture);
    await expect(helper.helperCaptureWindow(31)).rejects.toThrow(/^blank capture$/);
  }
});

test('macOS captures with the program of the system', async () => {
  let screencapture = (file: string) => writeFileSync(file, pngOf(4, 2, 128));
  const { helper, calls, answer } = openHelper('darwin', {
    run: async (options) => {
      if (options.file !== '/usr/sbin/screencapture') return runHelper(options);
      screencapture(options.args?.at(-1) ?? '');
      return { stdout: '', stderr: 'could not create image\n', exit_code: 0, timed_out: false, pid: 1 };
    },
  });
  const pixel = [200, 100, 50, 128];
  expect(await captureWith(helper)).toEqual({ pixelWidth: 4, pixelHeight: 2, pixel });
  const file = calls[0]?.at(-1) ?? '';
  expect(calls).toEqual([
    ['-x', '-o', '-l', '31', file],
    ['check-png', file],
  ]);
  answer({ 'check-png': { width: 0, height: 0 } });
  await expect(helper.helperCaptureWindow(31)).rejects.toThrow('blank capture');
  screencapture = () => {};
  await expect(helper.helperCaptureWindow(31)).rejects.toThrow('could not create image');
});

test('failures of Windows can be simulated only in development', async () => {
  const env = {
    DOLVA_DEV_CAPTURE_BLOCK_FILE: import.meta.filename,
    DOLVA_DEV_ELEVATION_BLOCK_FILE: import.meta.filename,
  };
  const seen = async (packaged: boolean) => {
    const { helper, answer } = openHelper('win32', { packaged, env });
    answer({ integrity: {} });
    return [
      await helper.helperCaptureWindow(1).then(
        () => 'captured',
        ({ message }) => message,
      ),
      (await helper.helperProbe()).capture,
      (await helper.processIntegrity(1)).blocked,
    ];
  };
  expect(await seen(false)).toEqual(['blank capture: forced by DOLVA_DEV_CAPTURE_BLOCK_FILE', 'blank', true]);
  expect(await seen(true)).toEqual(['captured', 'ok', false]);
});
