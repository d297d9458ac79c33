import fs, { existsSync, mkdirSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, onTestFinished, test, vi } from 'vitest';
import { findUserDataFolder } from './userDataFolder';

test.each<[why: string, code: string | null]>([
  ['by renaming the folder', null],
  ['by copying it from a server', 'EXDEV'],
  ['but not while an earlier version is using it', 'EPERM'],
])('on Windows, the data is moved out of the roaming profile %s', (_why, code) => {
  const home = mkdtempSync(join(tmpdir(), 'dolva-data-'));
  onTestFinished(() => rmSync(home, { recursive: true }));
  const former = join(home, 'AppData', 'Roaming', 'Dolva');
  const folder = join(home, 'AppData', 'Local', 'Dolva', 'data');
  expect(findUserDataFolder('win32', home, {})).toBe(folder);
  mkdirSync(former, { recursive: true });
  writeFileSync(join(former, 'dolva.json'), '{}');
  if (code !== null) {
    vi.spyOn(fs, 'renameSync').mockImplementationOnce(() => {
      throw Object.assign(new Error(code), { code });
    });
  }
  const expected = code === 'EPERM' ? former : folder;
  expect(findUserDataFolder('win32', home, {})).toBe(expected);
  expect(readFileSync(join(expected, 'dolva.json'), 'utf8')).toBe('{}');
  expect(existsSync(former)).toBe(expected === former);
  // The next start uses the new folder again.
  expect(findUserDataFolder('win32', home, {})).toBe(folder);
});
