import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { Notice, Owner } from '../../shared/lifecycle';
import type { UpdateState } from '../../shared/records/app';
import { ScriptedShell, type ScriptedWindow } from '../../shell/scripted/ScriptedShell';
import type { UpdateNotice } from '../../shell/shell';
import { SettingsStore } from '../settings';
import { createMainWindows, type MainWindows } from '../windows';
import { createUpdates, type Updates } from './updates';

let folder: string;
let owner: Owner;
let windows: MainWindows;
let window: ScriptedWindow;
let updates: Updates;
let isPackaged: boolean;
let runsActive: boolean;
const feed = { onNotice: new Notice<[UpdateNotice]>(), check: vi.fn(), quitAndInstall: vi.fn() };

beforeEach(() => {
  vi.useFakeTimers();
  folder = mkdtempSync(join(tmpdir(), 'dolva-updates-'));
  owner = new Owner('updates under test');
  runsActive = false;
  isPackaged = true;
  feed.check.mockReset().mockResolvedValue(undefined);
  feed.quitAndInstall.mockReset();
});
afterEach(() => {
  vi.useRealTimers();
  owner.end();
  rmSync(folder, { recursive: true, maxRetries: 10 });
});

async function setUp(loadUpdates = async () => feed) {
  const shell = new ScriptedShell({ folders: { resources: folder } });
  windows = createMainWindows({
    shell,
    platform: 'darwin',
    settings: new SettingsStore(folder),
    registerRunWindow: () => {},
    workOfApp: () => ({ backgroundJobs: [], downloads: [] }),
    destroyOverlayWindow: () => {},
  });
  window = open();
  const runs = { anyRunsActive: () => runsActive };
  const app = { ...shell.app, packaged: isPackaged };
  updates = createUpdates({ shell: { app, loadUpdates }, windows, runs, owner });
  updates.start();
  updates.start();
  await vi.advanceTimersByTimeAsync(0);
}

const open = () => windows.createMainWindow() as ScriptedWindow;
const lastState = ({ page }: ScriptedWindow) => page.pushed.at(-1)?.[1] as UpdateState;
/** Emits these notices as soon as the feed is checked. */
const answerWith = (...notices: UpdateNotice[]) =>
  feed.check.mockImplementationOnce(async () => {
    for (const notice of notices) feed.onNotice.emit(notice);
  });

const IDLE = { phase: 'idle', version: null, percent: null, message: null };

test.each([
  ['runs from its sources', false, async () => feed],
  ['has a feed that fails to load', true, () => Promise.reject(new Error('none here'))],
])('an app that %s gets no updates', async (_, packaged, load) => {
  isPackaged = packaged;
  vi.spyOn(console, 'warn').mockImplementation(() => {});
  await setUp(load);
  await vi.advanceTimersByTimeAsync(60_000);
  expect(await updates.check()).toEqual(IDLE);
  await updates.install();
  expect(feed.check).not.toHaveBeenCalled();
  expect(feed.quitAndInstall).not.toHaveBeenCalled();
});

test.each([
  ['installs by itself', false],
  ['waits while an agent works', true],
])('an update found right after the start %s', async (_, isWorking) => {
  runsActive = isWorking;
  await setUp();
  answerWith({ kind: 'checking' }, { kind: 'available', version: '2.0.0' });
  await vi.advanceTimersByTimeAsync(10_000);
  expect(lastState(window)).toEqual({ ...IDLE, phase: 'available', version: '2.0.0', autoRestart: true });
  feed.onNotice.emit({ kind: 'progress', percent: 40 });
  // The feed isn't checked during a download.
  expect(await updates.check()).toMatchObject({ phase: 'downloading', percent: 40 });
  feed.onNotice.emit({ kind: 'downloaded', version: '2.0.0' });
  await vi.advanceTimersByTimeAsync(30_000);
  expect(lastState(window)).toMatchObject({ phase: 'downloaded', percent: 100, autoRestart: !isWorking });
  expect(feed.quitAndInstall).toHaveBeenCalledTimes(isWorking ? 0 : 1);
  expect(feed.check).toHaveBeenCalledOnce();
});

test('a later update waits for the user', async () => {
  await setUp();
  answerWith({ kind: 'checking' }, { kind: 'none' });
  await vi.advanceTimersByTimeAsync(10_000);
  expect(lastState(window)).toEqual({ ...IDLE, phase: 'upToDate' });
  answerWith({ kind: 'error', message: '' });
  vi.spyOn(console, 'warn').mockImplementation(() => {});
  await vi.advanceTimersByTimeAsync(10_000);
  expect(lastState(window)).toEqual({ ...IDLE, phase: 'error', message: 'Update failed.' });
  await updates.install();

  answerWith({ kind: 'available', version: '2.0.0' }, { kind: 'downloaded', version: '2.0.0' });
  await vi.advanceTimersByTimeAsync(10_000);
  expect(lastState(window)).toMatchObject({ phase: 'downloaded', autoRestart: false });
  expect(feed.quitAndInstall).not.toHaveBeenCalled();
  await updates.install();
  expect(feed.quitAndInstall).toHaveBeenCalledOnce();
});

test('every page gets the current state after loading', async () => {
  await setUp();
  feed.onNotice.emit({ kind: 'progress', percent: 7 });
  const later = open();
  for (const opened of [window, later]) {
    opened.page.pushed.length = 0;
    opened.page.onLoaded.emit();
    expect(lastState(opened)).toMatchObject({ phase: 'downloading', percent: 7 });
  }
});
