import { chmodSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { delimiter, join } from 'node:path';
import { afterEach, expect, test, vi } from 'vitest';
import { makeSystem, runSystemProgram } from './system';

const folder = mkdtempSync(join(tmpdir(), 'dolva-system-'));
afterEach(() => {
  vi.useRealTimers();
  vi.unstubAllEnvs();
  rmSync(folder, { recursive: true });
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
