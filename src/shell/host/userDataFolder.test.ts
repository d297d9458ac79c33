import fs, { existsSync, mkdirSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, onTestFinished, test, vi } from 'vitest';
import { findUserDataFolder } from './userDataFolder';

test.each<[why: string, code: string | null]>([
  ['in one step', null],
  ['by copying them from a server', 'EXDEV'],
  ['not, while an earlier version runs', 'EPERM'],
])('on Windows the settings move out of the folder that offices keep on a server: %s', (_why, code) => {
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
