import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, onTestFinished, test, vi } from 'vitest';
import { checkFileNames, projectFiles } from './fileNames.mjs';

test.each([
  'C:\\users\\Temp/download',
  'src/what?.ts',
  'src/tab\there.ts',
  'src/folder./index.ts',
  'src/blank /index.ts',
  'src/Aux.test.ts',
  'src/nul',
])('refuses %j, which Windows can’t store', (path) => {
  const report = vi.spyOn(console, 'error').mockReturnValue();
  expect(checkFileNames(['src/main/index.ts', path])).toBe(false);
  expect(report.mock.calls).toEqual([[expect.stringContaining(JSON.stringify(path))]]);
});

test('refuses names that differ only in letter case', () => {
  const report = vi.spyOn(console, 'error').mockReturnValue();
  expect(checkFileNames(['src/IntroFilm.tsx', 'src/introFilm.ts'])).toBe(false);
  expect(report).toHaveBeenCalledOnce();
});

test('accepts names that only resemble reserved ones', () => {
  expect(checkFileNames(['.gitignore', 'src/console.ts', 'src/com10.ts', 'src/Größe [m²].ts'])).toBe(true);
});

test('lists no files in a folder without a repository', () => {
  const folder = mkdtempSync(join(tmpdir(), 'dolva-files-'));
  onTestFinished(() => rmSync(folder, { recursive: true }));
  expect(projectFiles(folder)).toBeNull();
});
