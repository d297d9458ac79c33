import { mkdirSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { homedir, tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import { takeInstanceLock } from '../src/shell/host/instanceLock';
import { findUserDataFolder } from '../src/shell/host/userDataFolder';
import { isAppRunning, isRunningOnWindows } from './runningApp.mjs';

vi.mock('node:os', { spy: true });

let folder;
beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), 'dolva-running-'));
  vi.mocked(homedir).mockReturnValue(folder);
});
afterEach(() => rmSync(folder, { recursive: true }));

const posixTest = test.skipIf(process.platform === 'win32');

posixTest.each([
  ['linux', () => ({})],
  ['linux', () => ({ XDG_CONFIG_HOME: join(folder, 'settings') })],
  ['darwin', () => ({})],
  ['darwin', () => ({ DOLVA_USER_DATA: join(folder, 'long'.repeat(30)) })],
])('a running app is found where its data is (%s, %s)', async (platform, makeEnv) => {
  const env = makeEnv();
  const userData = findUserDataFolder(platform, folder, env);
  mkdirSync(userData, { recursive: true });
  expect(await isAppRunning(env, platform)).toBe(false);
  const lock = await takeInstanceLock(userData, platform, () => true);
  onTestFinished(() => lock.close());
  expect(await isAppRunning(env, platform)).toBe(true);
});

posixTest('an app that is closing no longer counts as running once it has ended', async () => {
  const env = { DOLVA_USER_DATA: folder };
  const lock = await takeInstanceLock(folder, process.platform, () => false);
  const connected = new Promise((resolve) => lock.once('connection', resolve));
  let result;
  const asked = isAppRunning(env).then((isRunning) => {
    result = isRunning;
  });
  const socket = await connected;
  await new Promise((done) => setTimeout(done, 50));
  expect(result).toBeUndefined();
  lock.close();
  socket.destroy();
  await asked;
  expect(result).toBe(false);
});

test('a running app is detected by its pipe, but only on Windows', () => {
  writeFileSync(join(folder, 'dolva-0123456789abcdef'), '');
  expect(isRunningOnWindows('win32', folder)).toBe(true);
  expect(isRunningOnWindows('linux', folder)).toBe(false);
  rmSync(join(folder, 'dolva-0123456789abcdef'));
  expect(isRunningOnWindows('win32', folder)).toBe(false);
});
