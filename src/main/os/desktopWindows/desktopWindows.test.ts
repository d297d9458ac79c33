import { PNG } from 'pngjs';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { Owner } from '../../../shared/lifecycle';
import { ScriptedShell } from '../../../shell/scripted/ScriptedShell';
import type { CaptureSource, Display } from '../../../shell/shell';
import { createDesktopWindows } from './desktopWindows';
import { answerScripts } from './testing/scriptAnswers';

const area = (x: number, width: number) => ({ x, y: 0, width, height: 1000 });
const DISPLAYS: readonly Display[] = [
  { id: 'left', bounds: area(0, 1000), workArea: area(0, 1000), scale: 1 },
  { id: 'right', bounds: area(1000, 1000), workArea: area(1000, 1000), scale: 2 },
];
const ROOF = { id: '9:0', app: 'Plans', title: 'Roof', bounds: { x: 1100, y: 50, width: 30, height: 20 } };

let owner: Owner;
beforeEach(() => {
  owner = new Owner('test');
  // Captures are compressed in a worker thread that exists only in the built app. Without it, a warning is
  // logged.
  vi.spyOn(console, 'warn').mockImplementation(() => {});
});
afterEach(() => owner.end());

function open(platform: NodeJS.Platform, windows: readonly object[] = [ROOF], thumbnailWidth = 30) {
  const asked: unknown[] = [];
  const { runProcess, runs } = answerScripts({ stdout: JSON.stringify(windows) });
  const { displays } = new ScriptedShell({ displays: DISPLAYS });
  const capture = async (size: object): Promise<CaptureSource[]> => {
    asked.push(size);
    const pixels = new Uint8Array(thumbnailWidth * 4).fill(255);
    return [{ id: '1', name: 'Roof', thumbnail: { width: thumbnailWidth, height: 1, pixels } }];
  };
  const desktop = createDesktopWindows({
    platform,
    owner,
    runProcess,
    shell: {
      capture: { windows: capture },
      displays: { ...displays, pointsOf: ({ x, y }) => ({ x: x / 2, y: y / 2 }) },
    },
    ensurePermissions: async (needs) => void asked.push(needs),
  });
  return { asked, runs, ...desktop };
}

test('captures a window in the resolution of its display', async () => {
  const { captureWindow, asked } = open('darwin');
  const { png_base64, ...size } = await captureWindow(' 9:0 ');
  expect(size).toEqual({ width: 30, height: 1, scale: 2 });
  expect(PNG.sync.read(Buffer.from(png_base64, 'base64'))).toMatchObject({ width: 30, height: 1 });
  expect(asked).toEqual([{ screen: true }, { accessibility: true }, { width: 60, height: 40 }]);
});

test('returns the position of a captured window in points, also on Windows', async () => {
  const window = { ...ROOF, bounds: { ...ROOF.bounds, x: 2200, y: 100 }, focused: false };
  const place = { originX: 1100, originY: 50, dpr: 2, app: 'Plans', title: 'Roof' };
  expect(await open('win32').captureWindowImage(window)).toMatchObject({ ...place, scale: 1 });
  expect(await open('darwin').captureWindowImage({ ...ROOF, focused: false })).toMatchObject({
    ...place,
    scale: 2,
  });
});

test.each([
  [[], 30, 'screenshot_window: no window with id "9:0" (call list_windows for current ids)'],
  [[{ ...ROOF, bounds: {} }], 30, 'screenshot_window: "Roof" has no visible bounds'],
  [
    [{ ...ROOF, title: '' }],
    30,
    'no capturable window matches "Plans" (is it minimized or on another Space?)',
  ],
  [[ROOF], 0, 'screenshot_window: capture returned an empty image'],
])('capturing fails for windows %j with an image width of %i', async (windows, width, message) => {
  await expect(open('darwin', windows, width).captureWindow('9:0')).rejects.toThrow(message);
});

test('scripts accept only valid process ids, and run only on supported platforms', async () => {
  for (const pid of [0, -1, 1.5, Number.NaN, '1}; evil(' as unknown as number]) {
    const { listWindows, runs } = open('darwin');
    await expect(listWindows(pid)).rejects.toThrow('list_windows: invalid process id');
    expect(runs).toEqual([]);
  }
  const { listWindows, focusWindow } = open('linux');
  const refusal = (tool: string) => ({
    code: 'exec_failed',
    message: `not_supported: ${tool} is not available on linux`,
  });
  await expect(listWindows()).rejects.toMatchObject(refusal('list_windows'));
  await expect(focusWindow('9:0')).rejects.toMatchObject(refusal('focus_window'));
});
