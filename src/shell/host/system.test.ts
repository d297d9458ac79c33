import { chmodSync, existsSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { delimiter, join } from 'node:path';
import { pathToFileURL } from 'node:url';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { makeSystem, runSystemProgram } from './system';

let folder: string;
beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), 'dolva-system-'));
});
afterEach(() => {
  vi.useRealTimers();
  vi.unstubAllEnvs();
  rmSync(folder, { recursive: true });
});

test('the file manager of Linux marks the file, or opens its folder where it can’t', async () => {
  const file = join(folder, 'it’s #1.pdf');
  writeFileSync(file, '');
  const put = (name: string, code: number) => {
    const script = `#!/bin/sh\nprintf '%s\\n' "${name}" "$@" > '${folder}/'${name}.said\nexit ${code}\n`;
    writeFileSync(join(folder, name), script);
    chmodSync(join(folder, name), 0o755);
  };
  put('gdbus', 0);
  put('xdg-open', 0);
  vi.stubEnv('PATH', `${folder}${delimiter}${process.env.PATH}`);
  const { showInFolder } = makeSystem('linux', runSystemProgram);
  await showInFolder(file);
  expect(readFileSync(join(folder, 'gdbus.said'), 'utf8')).toContain(`["${pathToFileURL(file).href}"]`);
  expect(existsSync(join(folder, 'xdg-open.said'))).toBe(false);
  put('gdbus', 1);
  await showInFolder(file);
  expect(readFileSync(join(folder, 'xdg-open.said'), 'utf8')).toContain(folder);
});

test('what is still on its way to the trash is not called trashed', async () => {
  const gio = `#!/bin/sh\nuntil [ -e '${folder}/full' ]; do sleep 0.05; done\necho "disk is full" >&2\nexit 1\n`;
  writeFileSync(join(folder, 'gio'), gio);
  chmodSync(join(folder, 'gio'), 0o755);
  vi.stubEnv('PATH', `${folder}${delimiter}${process.env.PATH}`);
  vi.useFakeTimers();
  const { moveToTrash } = makeSystem('linux', runSystemProgram);
  const moved = moveToTrash(join(folder, 'scans'));
  // A large folder takes longer than any program takes to open a file.
  vi.advanceTimersByTime(60_000);
  writeFileSync(join(folder, 'full'), '');
  await expect(moved).rejects.toThrow('disk is full');
});
