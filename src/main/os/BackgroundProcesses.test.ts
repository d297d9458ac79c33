import { chmodSync, existsSync, readFileSync, writeFileSync } from 'node:fs';
import { delimiter, join } from 'node:path';
import { expect, vi } from 'vitest';
import { posixTest } from '../../shell/testing/systems';
import { temporaryFolder } from '../agent/testing/temporaryFolder';
import { BackgroundProcesses, newCommandMark } from './BackgroundProcesses';
import { ended } from './testing/recordPrograms';

posixTest('on Windows, a server left by a command ends with its run', async () => {
  const folder = temporaryFolder();
  const log = join(folder, 'arguments');
  writeFileSync(join(folder, 'taskkill'), `#!/bin/sh\necho "$@" >> '${log}'\n`);
  chmodSync(join(folder, 'taskkill'), 0o755);
  vi.stubEnv('PATH', `${folder}${delimiter}${process.env.PATH}`);
  const left = new BackgroundProcesses('win32', async () => ended(`${process.pid} node.exe\r\n`));
  const mark = newCommandMark();
  left.follow({ pid: 4711, runId: 'run_1', command: 'serve', mark, startedAt: Date.now() });
  left.end('run_2');
  left.end('run_1');
  await vi.waitFor(() => expect(existsSync(log)).toBe(true));
  expect(readFileSync(log, 'utf8')).toBe(`/pid ${process.pid} /T /F /FI IMAGENAME eq node.exe\n`);
  vi.unstubAllEnvs();
});
