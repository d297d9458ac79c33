import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { ScriptedShell, type ScriptedWindow } from '../../../shell/scripted/ScriptedShell';
import { type ComputerUse, createComputerUse } from './computerUse';

const display = (x: number, y: number, width: number, height: number) => {
  const bounds = { x, y, width, height };
  return { id: `${x}`, bounds, workArea: { ...bounds, y: y + 30, height: height - 30 }, scale: 1 };
};

let shell: ScriptedShell;
let window: ScriptedWindow;
let use: ComputerUse;
/** Whether an agent controls a program. */
let isAnyAppHeld: boolean;

beforeEach(() => {
  vi.useFakeTimers();
  shell = new ScriptedShell({ displays: [display(0, 0, 1920, 1080), display(1920, -200, 1280, 1024)] });
  window = shell.windows.createMain();
  isAnyAppHeld = false;
  use = createComputerUse({ shell, mainWindows: () => [window], isAnyAppHeld: () => isAnyAppHeld });
});
afterEach(() => {
  use.setActive(false, window);
  use.destroyOverlayWindow();
  vi.useRealTimers();
});

const overlay = () => shell.opened.at(-1);
const pushed = (key: string) => window.page.pushed.filter(([channel]) => channel === key);
const state = () => pushed('COMPUTER_STATE').at(-1)?.[1];

type Point = readonly [x: number, y: number] | null;
/** Moves the pointer to each point for one check of the kill switch. */
function rest(...points: readonly Point[]) {
  for (const point of points) {
    shell.displays.pointer = point && { x: point[0], y: point[1] };
    vi.advanceTimersByTime(100);
  }
}

test.each<[reads: readonly Point[], armed: boolean]>([
  [
    [
      [3, 2],
      [3, 2],
    ],
    true,
  ],
  [
    [
      [3, 2],
      [10, 2],
      [3, 2],
    ],
    false,
  ],
  [[[3, 2], null, [0, 4]], true],
  [
    [
      [1915, 1075],
      [1919, 1079],
    ],
    true,
  ],
  [
    [
      [1914, 1079],
      [1914, 1079],
    ],
    false,
  ],
  [
    [
      [5, 5],
      [5, 5],
    ],
    false,
  ],
  [
    [
      [3199, -200],
      [3197, -199],
    ],
    true,
  ],
  [
    [
      [1921, 823],
      [1921, 823],
    ],
    true,
  ],
])('a pointer at %j arms the kill switch: %s', (reads, armed) => {
  use.setActive(true, window);
  rest(...reads);
  expect(state()).toMatchObject({ kill_switch_armed: armed });
  expect(pushed('COMPUTER_KILL_SWITCH')).toHaveLength(armed ? 1 : 0);
});

test('an armed switch refuses actions until it is reset, and arms again if the pointer stays', async () => {
  use.setActive(true, window);
  rest([0, 0], [0, 0], [0, 0], [0, 0]);
  expect(pushed('COMPUTER_KILL_SWITCH')).toHaveLength(1);
  use.setActive(false, window);
  use.setActive(true, window);
  const task = vi.fn();
  await expect(use.underKillSwitch(task)).rejects.toMatchObject({ code: 'cancelled' });
  expect(task).not.toHaveBeenCalled();

  use.resetKillSwitch();
  expect(use.refuseWhenArmed).not.toThrow();
  rest([0, 0]);
  expect(use.refuseWhenArmed).not.toThrow();
  rest([0, 0]);
  expect(use.refuseWhenArmed).toThrow('Kill switch armed');
});

test('the user can stop a task in other programs while computer use is off', async () => {
  rest([0, 0], [0, 0]);
  await use.underKillSwitch(async () => {
    rest([0, 0]);
    expect(use.refuseWhenArmed).not.toThrow();
    rest([0, 0]);
    expect(use.refuseWhenArmed).toThrow();
  });
  expect(pushed('COMPUTER_KILL_SWITCH')).toHaveLength(1);
  rest([0, 0]);
  expect(vi.getTimerCount()).toBe(0);
});

test('the kill switch works between the calls of an agent that controls a program, in all windows', async () => {
  const other = shell.windows.createMain();
  use = createComputerUse({
    shell,
    mainWindows: () => [window, other],
    isAnyAppHeld: () => isAnyAppHeld,
  });
  use.setActive(true, window);
  use.setTarget('Archicad', window);
  // A chat without computer use doesn't end that of another window.
  use.setActive(false, other);
  expect(state()).toEqual({ active: true, kill_switch_armed: false, target_app: 'Archicad' });
  use.setActive(false, window);

  isAnyAppHeld = true;
  await use.underKillSwitch(async () => {});
  rest([9, 9], [0, 0], [0, 0]);
  for (const { page } of [window, other]) {
    expect(page.pushed.slice(-2)).toEqual([
      ['COMPUTER_STATE', { active: false, kill_switch_armed: true, target_app: null }],
      ['COMPUTER_KILL_SWITCH'],
    ]);
  }
  isAnyAppHeld = false;
  rest([0, 0]);
  expect(vi.getTimerCount()).toBe(0);
});

test('the overlay shows the program after loading, and closes with computer use', () => {
  use.setActive(true, window);
  use.setTarget('Archicad', window);
  use.setActive(true, window);
  expect(shell.opened).toHaveLength(2);
  const page = overlay()?.page;
  expect(page?.loaded?.page).toBe('overlay');
  page?.pushed.splice(0);
  page?.onLoaded.emit();
  expect(page?.pushed).toEqual([['OVERLAY_EVENT', { type: 'status', target_app: 'Archicad' }]]);
  expect(state()).toEqual({ active: true, kill_switch_armed: false, target_app: 'Archicad' });

  overlay()?.onReadyToShow.emit();
  expect(overlay()).toMatchObject({ history: ['show'], bounds: { width: 1920, height: 1080 } });
  overlay()?.setBounds({ x: 0, y: 0, width: 1, height: 1 });
  shell.displays.onChanged.emit();
  expect(overlay()?.bounds).toEqual({ x: 0, y: 0, width: 1920, height: 1080 });

  use.noteRefusedAction('not_supported click', window);
  expect(state()).toMatchObject({ last_action: 'not_supported click' });
  use.setActive(false, window);
  expect(overlay()?.destroyed).toBe(true);
  expect(state()).toEqual({ active: false, kill_switch_armed: false, target_app: null });
  use.setActive(true, window);
  expect(shell.opened).toHaveLength(3);
});

test('computer use works without an overlay if none is possible, and warns once', () => {
  const warn = vi.spyOn(console, 'warn').mockImplementation(() => {});
  use = createComputerUse({
    shell: { ...shell, windows: { ...shell.windows, createOverlay: () => null } },
    mainWindows: () => [window],
    isAnyAppHeld: () => false,
  });
  use.setActive(true, window);
  use.setActive(true, window);
  expect(warn).toHaveBeenCalledOnce();
  expect(state()).toMatchObject({ active: true });
});
