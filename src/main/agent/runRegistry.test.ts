import type { ChildProcess } from 'node:child_process';
import { EventEmitter } from 'node:events';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { Question } from '../../shared/lifecycle';
import { ScriptedShell } from '../../shell/scripted/ScriptedShell';
import type { ShellWindow } from '../../shell/shell';
import { createKeepAwake } from '../os/keepAwake';
import { createRunRegistry } from './runRegistry';

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

function start() {
  const shell = new ScriptedShell();
  const runs = createRunRegistry(shell);
  runs.start();
  const open = () => {
    const window = shell.windows.createMain();
    runs.registerRunWindow(window);
    return window;
  };
  const report = (window: ShellWindow, count: number, isGateOpen = false, ids: readonly string[] = []) =>
    runs.handlers.RUNS_ACTIVE({ window, page: window.page }, count, isGateOpen, ids);
  const answer = (window: ShellWindow, id: unknown) =>
    runs.handlers.RUNS_STOPPED({ window, page: window.page }, id as number); // Pages may send any value.
  return { shell, runs, open, report, answer };
}

test('a window with active runs closes after its page has stopped them', async () => {
  const { open, report, answer } = start();
  const window = open();
  report(window, 2.7);
  window.close();
  window.close();
  expect(window.page.pushed).toEqual([['RUNS_STOP_ALL', 1, []]]);

  answer(window, 99);
  answer(window, 'all');
  await vi.advanceTimersByTimeAsync(2000);
  expect(window.destroyed).toBe(false);
  answer(window, 1);
  await vi.advanceTimersByTimeAsync(0);
  expect(window.destroyed).toBe(true);
});

test.each([0, -1, 0.5, Number.NaN, 'many'])('a page that reports %s runs closes immediately', (count) => {
  const { open, report, runs } = start();
  const window = open();
  report(window, 1);
  report(window, count as number); // Pages may send any value.
  expect(runs.anyRunsActive()).toBe(false);
  window.close();
  expect(window.destroyed).toBe(true);
});

test('the app quits after all pages have stopped their runs or timed out', async () => {
  const { shell, open, report, answer } = start();
  const cleanedUp: boolean[] = [];
  shell.app.onBeforeQuit.on(({ refused }) => cleanedUp.push(!refused));
  const quick = open();
  const silent = open();
  const idle = open();
  report(quick, 1);
  report(silent, 1);
  shell.app.quit();
  shell.app.quit();
  expect([quick, silent, idle].map(({ page }) => page.pushed.length)).toEqual([1, 1, 0]);
  answer(quick, 1);
  await vi.advanceTimersByTimeAsync(2999);
  expect(shell.quitCount).toBe(0);
  await vi.advanceTimersByTimeAsync(1);
  expect(shell.quitCount).toBe(1);
  expect(cleanedUp).toEqual([false, false, true]);
  // The window closes without a delay, although the unresponsive page still reports a run.
  silent.close();
  expect(silent.destroyed).toBe(true);
});

test('a closing window stops only the runs that no other window shows', async () => {
  const { runs, open, report, answer } = start();
  const [first, second, third] = [open(), open(), open()];
  report(first, 2, false, ['shared', 'own']);
  for (const window of [second, third]) report(window, 1, false, ['shared']);
  first.close();
  expect(first.page.pushed).toEqual([['RUNS_STOP_ALL', 1, ['shared']]]);
  answer(first, 1);
  await vi.advanceTimersByTimeAsync(0);
  expect(first.destroyed).toBe(true);

  third.close();
  expect([third.destroyed, third.page.pushed.length]).toEqual([true, 0]);
  expect(runs.windowShowing('shared')).toBe(second);
  second.close();
  expect(second.page.pushed).toEqual([['RUNS_STOP_ALL', 2, []]]);
  expect(runs.windowShowing('shared')).toBeNull();
});

test('windows that close together stop the run that both show', () => {
  const { open, report } = start();
  const [first, second] = [open(), open()];
  for (const window of [first, second]) report(window, 1, false, ['shared']);
  // A page has some time to save its data before its window is gone.
  first.onClose.emit(new Question());
  second.close();
  expect(second.page.pushed).toEqual([['RUNS_STOP_ALL', 1, []]]);
});

test('an approval is pending as long as any page reports one', () => {
  const { open, report, runs } = start();
  const first = open();
  const second = open();
  report(first, 1, true);
  report(second, 1, true);
  report(first, 1);
  expect(runs.anyGateOpen()).toBe(true);
  second.destroy();
  expect(runs.anyGateOpen()).toBe(false);
});

test('a Mac stays awake while an agent works', () => {
  const start = vi.fn(() => new EventEmitter() as ChildProcess);
  const ends = vi.fn();
  const keepAwake = createKeepAwake('darwin', () => Object.assign(start(), { kill: ends, unref: () => {} }));
  const runs = createRunRegistry(new ScriptedShell(), keepAwake);
  const window = new ScriptedShell().windows.createMain();
  runs.registerRunWindow(window);
  const report = (count: number) => runs.handlers.RUNS_ACTIVE({ window, page: window.page }, count, false);
  for (const count of [1, 2]) report(count);
  expect([start.mock.calls.length, ends.mock.calls.length]).toEqual([1, 0]);
  report(0);
  expect(ends).toHaveBeenCalledTimes(1);
  report(1);
  window.close();
  expect(ends).toHaveBeenCalledTimes(1);
  window.destroy();
  expect(ends).toHaveBeenCalledTimes(2);
});

test('a run is abandoned if no page shows it again within two minutes', async () => {
  const { runs, open, report } = start();
  const abandoned: string[] = [];
  runs.onAbandoned.on((id) => abandoned.push(id));
  const window = open();
  report(window, 2, false, ['reopened', 'left']);
  report(window, 0);
  await vi.advanceTimersByTimeAsync(60_000);
  report(window, 1, false, ['reopened']);
  report(window, 0);
  await vi.advanceTimersByTimeAsync(60_000);
  expect(abandoned).toEqual(['left']);
  await vi.advanceTimersByTimeAsync(60_000);
  expect(abandoned).toEqual(['left', 'reopened']);
});
