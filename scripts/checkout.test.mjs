import { mkdirSync, mkdtempSync, realpathSync, rmSync, symlinkSync, writeFileSync } from 'node:fs';
import { homedir, tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { isRunningOnWindows, problemWith } from './checkout.mjs';

vi.mock('node:os', { spy: true });

let folder;
beforeEach(() => {
  folder = realpathSync(mkdtempSync(join(tmpdir(), 'dolva-checkout-')));
  vi.mocked(homedir).mockReturnValue(folder);
});
afterEach(() => rmSync(folder, { recursive: true }));

test('reports a checkout in the folder of projects and chats, even if its name is spelled differently', () => {
  const checkout = join(folder, 'dolva');
  mkdirSync(checkout);
  expect(problemWith(checkout)).toBeNull();
  // This link simulates a file system that ignores the letter case, as on macOS.
  symlinkSync(checkout, join(folder, 'Dolva'), 'junction');
  expect(problemWith(checkout)).toContain('Move the source code');
});

test('reports a path that the bundler can’t handle', () => {
  expect(problemWith(join(folder, 'C#', 'dolva'))).toContain('contains “#”');
});

test('a running app is detected by its pipe, but only on Windows', () => {
  writeFileSync(join(folder, 'dolva-0123456789abcdef'), '');
  expect(isRunningOnWindows('win32', folder)).toBe(true);
  expect(isRunningOnWindows('linux', folder)).toBe(false);
  rmSync(join(folder, 'dolva-0123456789abcdef'));
  expect(isRunningOnWindows('win32', folder)).toBe(false);
});
