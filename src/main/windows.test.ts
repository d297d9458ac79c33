import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import type { WorkOfApp } from '../shared/records/app';
import { ScriptedShell, type ScriptedWindow } from '../shell/scripted/ScriptedShell';
import { createRunRegistry, type RunRegistry } from './agent/runRegistry';
import { SettingsStore } from './settings';
import { createMainWindows, type MainWindows } from './windows';

let folder: string;
let settings: SettingsStore;
let shell: ScriptedShell;
let windows: MainWindows;
let runs: RunRegistry;
let overlaysDestroyed: number;
let work: WorkOfApp;

beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), 'dolva-windows-'));
  settings = new SettingsStore(folder);
  shell = new ScriptedShell({ folders: { resources: folder } });
  overlaysDestroyed = 0;
  work = { backgroundJobs: [], downloads: [] };
  runs = createRunRegistry(shell, () => {});
  windows = createMainWindows({
    shell,
    settings,
    platform: 'darwin',
    registerRunWindow: runs.registerRunWindow,
    workOfApp: () => work,
    destroyOverlayWindow: () => {
      overlaysDestroyed += 1;
    },
  });
  runs.start();
});
afterEach(() => rmSync(folder, { recursive: true, maxRetries: 10 }));

const open = (options?: { intro?: boolean }) => windows.createMainWindow(options) as ScriptedWindow;

test('a new window is placed below the current one, or in the corner if it doesn’t fit', () => {
  const first = open();
  expect(first.options.bounds).toEqual({ width: 1360, height: 860 });
  first.setBounds({ x: 100, y: 100, width: 1360, height: 860 });
  const second = open();
  expect(second.options.bounds).toEqual({ x: 128, y: 128, width: 1360, height: 860 });
  second.setBounds({ x: 560, y: 150, width: 1360, height: 860 });
  expect(open().options.bounds).toEqual({ x: 28, y: 28, width: 1360, height: 860 });
  windows.currentMainWindow()?.maximize();
  expect(open().options.bounds).toEqual({ x: 280, y: 90, width: 1360, height: 860 });
});

test('the intro is shown until it has been completed, and only in the first window', () => {
  expect(open().page.loaded?.query).toEqual({});
  expect(open({ intro: false }).page.loaded?.query).toEqual({ intro: '0' });
  settings.setSetting('onboarding.completed', true);
  expect(open().page.loaded?.query).toEqual({ intro: '0' });
});

test('backgrounds match the stored theme, and follow the system only with the system theme', () => {
  settings.setSetting('ui.theme', 'Dark');
  const window = open();
  expect(shell.theme.source).toBe('system');
  shell.setSystemDark(true);
  expect(window.background).toBe('#121216');
  windows.applyTheme('light');
  expect(window.background).toBe('#EDEEF2');
  shell.setSystemDark(false);
  shell.setSystemDark(true);
  expect(window.background).toBe('#EDEEF2');
});

test('a link to another page opens a browser tab or a mail, or is ignored', () => {
  const { page } = open();
  page.onNewWindowRefused.emit('https://example.com/');
  page.onNewWindowRefused.emit('mailto:ada@example.com');
  page.onNewWindowRefused.emit('file:///etc/passwd');
  page.onLeaveRefused.emit('javascript:alert(1)');
  expect(page.pushed).toEqual([['BROWSER_OPEN_TAB', 'https://example.com/']]);
  expect(shell.openedAddresses).toEqual(['mailto:ada@example.com']);
});

test('a menu command without a window opens one and waits for its page', () => {
  windows.forwardMenuCommand('settings');
  const [window] = shell.opened;
  expect(window?.page.loaded?.query).toEqual({ intro: '0' });
  expect(window?.page.pushed).toEqual([]);
  window?.page.onLoaded.emit();
  expect(window?.page.pushed).toEqual([['APP_MENU_COMMAND', 'settings']]);
});

test('the last focused window is the current one, and the overlay closes with the last window', () => {
  const first = open();
  const second = open();
  first.focus();
  expect(windows.currentMainWindow()).toBe(first);
  first.destroy();
  expect(windows.currentMainWindow()).toBe(second);
  expect(overlaysDestroyed).toBe(0);
  second.destroy();
  expect(windows.currentMainWindow()).toBeNull();
  expect(overlaysDestroyed).toBe(1);
});

const questions = (window: ScriptedWindow) =>
  window.page.pushed.flatMap(([key, request]) => (key === 'WIN_CLOSE_HELD' ? [request] : []));
const hold = (window: ScriptedWindow, hasUnfinishedWork: boolean) =>
  windows.handlers.WIN_HOLD({ window, page: window.page }, hasUnfinishedWork);
const answer = (window: ScriptedWindow, closes: boolean) =>
  windows.handlers.WIN_CLOSE_ANSWER({ window, page: window.page }, closes);

test('a window with unfinished work asks before it closes, but closes if its page doesn’t respond', () => {
  vi.useFakeTimers({ toFake: ['Date'] });
  onTestFinished(() => void vi.useRealTimers());
  const window = open();
  hold(window, true);
  window.close();
  expect([window.destroyed, questions(window)]).toEqual([false, [{ quits: false, ...work }]]);
  answer(window, false);
  window.close();
  expect([window.destroyed, questions(window).length]).toEqual([false, 2]);
  // The page responds, but the user hasn't answered yet.
  hold(window, true);
  window.close();
  expect([window.destroyed, questions(window).length]).toEqual([false, 3]);
  vi.setSystemTime(Date.now() + 3000);
  window.close();
  expect(window.destroyed).toBe(true);
});

test('a quit asks in each window with unfinished work, and stops no run before the user has agreed', async () => {
  const [idle, first, second] = [open(), open(), open()];
  for (const window of [first, second]) hold(window, true);
  hold(idle, false);
  runs.handlers.RUNS_ACTIVE({ window: first, page: first.page }, 1);
  const stops = () => first.page.pushed.filter(([key]) => key === 'RUNS_STOP_ALL').length;

  shell.app.quit();
  answer(first, true);
  expect([idle, first, second].map((window) => questions(window).length)).toEqual([0, 1, 1]);
  answer(second, false);
  expect([shell.quitCount, stops()]).toEqual([0, 0]);

  shell.app.quit();
  answer(first, true);
  answer(second, true);
  expect([questions(first).length, stops(), shell.quitCount]).toEqual([2, 1, 0]);
  runs.handlers.RUNS_STOPPED({ window: first, page: first.page }, 1);
  await vi.waitFor(() => expect(shell.quitCount).toBe(1));
});

test('background jobs and downloads are mentioned before the app ends', () => {
  work = { backgroundJobs: ['python export.py'], downloads: ['plans.zip'] };
  const [first, last] = [open(), open()];
  for (const window of [first, last]) hold(window, false);
  first.close();
  expect(first.destroyed).toBe(true);
  last.close();
  expect([last.destroyed, questions(last)]).toEqual([false, [{ quits: false, ...work }]]);
  answer(last, true);
  expect(last.destroyed).toBe(true);
});
