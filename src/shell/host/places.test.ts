import { mkdirSync, mkdtempSync, rmSync, symlinkSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, onTestFinished, test } from 'vitest';
import { posixTest } from '../testing/systems';
import { macDisks, windowsDrives } from './places';

test('on Windows, network drives are listed without accessing them', async () => {
  const network =
    '[HKEY_CURRENT_USER\\Network]\r\n\r\n[HKEY_CURRENT_USER\\Network\\P]\r\n"UserName"=""\r\n\r\n[HKEY_CURRENT_USER\\Network\\S]\r\n';
  const asked: string[] = [];
  const drives = await windowsDrives(network, async (path) => {
    asked.push(path);
    return path === 'T:\\' ? null : path === 'C:\\';
  });
  expect(drives.map(({ name }) => name)).toEqual(['C:', 'P:', 'S:', 'T:']);
  expect(asked).not.toContain('P:\\');
  // A drive that doesn't respond blocks a thread, so no further drives are checked.
  expect(asked.at(-1)).toBe('T:\\');
});

posixTest('on macOS, disks, servers and cloud folders are listed', async () => {
  const home = mkdtempSync(join(tmpdir(), 'dolva-places-'));
  onTestFinished(() => rmSync(home, { recursive: true }));
  const volumes = join(home, 'Volumes');
  for (const folder of ['Library/CloudStorage/OneDrive-Office', 'Volumes/Projects']) {
    mkdirSync(join(home, folder), { recursive: true });
  }
  symlinkSync('/', join(volumes, 'Macintosh HD'));
  const names = async () => (await macDisks(home, volumes)).map(({ name }) => name);
  expect(await names()).toEqual(['Computer', 'Projects', 'OneDrive-Office']);
  mkdirSync(join(home, 'Library/Mobile Documents/com~apple~CloudDocs'), { recursive: true });
  expect(await names()).toContain('iCloud Drive');
});
