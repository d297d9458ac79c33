import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { chmodSync, mkdtempSync, readFileSync, realpathSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { delimiter, join } from 'node:path';
import { fileURLToPath } from 'node:url';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { isUnderWine, posixTest } from '../../shell/testing/systems';
import { buildWorker } from '../workers/testing/buildWorker';
import { type RunProcessOptions, runProcess } from './process';
import { killProcessTree } from './processTree';
import { isRunning } from './testing/isRunning';

let folder: string;
beforeEach(() => {
  folder = realpathSync(mkdtempSync(join(tmpdir(), 'dolva-process-')));
});
afterEach(() => {
  vi.unstubAllEnvs();
  rmSync(folder, { recursive: true, maxRetries: 10 });
});

function bash(script: string, options: Partial<RunProcessOptions> = {}, platform?: NodeJS.Platform) {
  return runProcess(
    { file: 'bash', args: ['-c', script], cwd: folder, timeoutMs: 10_000, ...options },
    platform,
  );
}

/** Reads a process id that a script has written to a file in the folder. */
const pidIn = (file: string) => Number(readFileSync(join(folder, file), 'utf8'));

const node = (script: string, options: Partial<RunProcessOptions> = {}) =>
  runProcess({ file: process.execPath, args: ['-e', script], cwd: folder, timeoutMs: 10_000, ...options });

test('a program runs in the given folder, and its output keeps umlauts', async () => {
  const result = await node('console.log("Küche"); console.error(process.cwd()); process.exit(3)');
  expect(result).toMatchObject({ stdout: 'Küche\n', stderr: `${folder}\n`, exit_code: 3 });
});

// Wine's `taskkill` refuses the option `/T`, which ends a program with its children.
const killTest = test.skipIf(isUnderWine);

killTest('a program that times out is killed with its children', async () => {
  const child = 'require("child_process").spawn(process.execPath, ["-e", "setInterval(() => {}, 1000)"])';
  const result = await node(`console.log(${child}.pid); setInterval(() => {}, 1000)`, { timeoutMs: 3000 });
  expect(result).toMatchObject({ exit_code: 124, timed_out: true });
  await vi.waitFor(() => expect(isRunning(Number(result.stdout))).toBe(false));
});

test('never rejects, however a program ends', async () => {
  expect(await node('process.kill(process.pid, "SIGKILL")')).toMatchObject({ exit_code: 1 });
  // The program ends without reading its input of a megabyte.
  expect(await node('process.exit(4)', { stdin: 'x'.repeat(1_000_000) })).toMatchObject({ exit_code: 4 });
  for (const file of ['no-such-program', 'not\0valid']) {
    const result = await runProcess({ file, timeoutMs: 1000 });
    expect(result).toMatchObject({ exit_code: 127, timed_out: false, pid: null });
    expect(result.stderr).not.toBe('');
  }
});

test('keeps both ends of long output and passes all of it to the callback', async () => {
  let seen = 0;
  const { stdout } = await node('console.log("begin\\n" + "x".repeat(1_000_000) + "end")', {
    maxBuffer: 1000,
    onData: (_stream, text) => {
      seen += text.length;
    },
  });
  expect(seen).toBe(1_000_010);
  expect(stdout).toMatch(/^begin\nx+\n…\[truncated 999010 chars\]…\nx+end\n$/);
});

killTest('an abort signal ends the program', async () => {
  const quit = new AbortController();
  const options = { signal: quit.signal, onData: () => quit.abort() };
  const endless = 'console.log("started"); setInterval(() => {}, 1000)';
  // The second program starts after the signal has been aborted.
  for (let count = 1; count <= 2; count += 1) {
    const { pid, ...end } = await node(endless, options);
    expect(end).toMatchObject({ exit_code: 1, timed_out: false });
    await vi.waitFor(() => expect(isRunning(Number(pid))).toBe(false));
  }
});

posixTest('a timeout kills the child processes, and doesn’t wait for detached ones', async () => {
  const script = `
    sleep 60 & echo $! > child
    (sleep 60 & echo $! > orphan)
    setsid sleep 60 & echo $! > daemon
    echo started; sleep 60`;
  const result = await bash(script, { timeoutMs: 1000 });
  process.kill(pidIn('daemon'));
  expect(result).toMatchObject({ stdout: 'started\n', exit_code: 124, timed_out: true });
  for (const file of ['child', 'orphan']) {
    await vi.waitFor(() => expect(isRunning(pidIn(file)), file).toBe(false));
  }
});

posixTest('returns the result of an ended program even if a child keeps its pipes open', async () => {
  const result = await bash('setsid sleep 60 & echo $! > daemon; echo done; exit 5');
  process.kill(pidIn('daemon'));
  expect(result).toMatchObject({ stdout: 'done\n', exit_code: 5, timed_out: false });
});

posixTest('the call returns even if the system refuses to kill the program', async () => {
  // This machine has no `taskkill`.
  const result = await bash('echo started; exec sleep 60', { timeoutMs: 1000 }, 'win32');
  process.kill(result.pid ?? 0);
  expect(result).toMatchObject({ stdout: 'started\n', exit_code: 124, timed_out: true });
});

posixTest('a program ends with the core, even if the core is killed', async () => {
  const program = await buildWorker(new URL('./testing/dyingCore.ts', import.meta.url));
  const core = spawn(process.execPath, [fileURLToPath(program)], { stdio: ['ignore', 'pipe', 'ignore'] });
  const [printed] = await once(core.stdout, 'data');
  const pid = Number(printed);
  expect(isRunning(pid)).toBe(true);
  core.kill('SIGKILL');
  await vi.waitFor(() => expect(isRunning(pid)).toBe(false));
});

posixTest('Windows kills a process tree with taskkill', async () => {
  const program = join(folder, 'taskkill');
  writeFileSync(program, `#!/bin/sh\necho "$@" > '${folder}/arguments'\n`);
  chmodSync(program, 0o755);
  vi.stubEnv('PATH', `${folder}${delimiter}${process.env.PATH}`);
  killProcessTree({ pid: 4711 }, 'win32');
  const given = () => readFileSync(join(folder, 'arguments'), 'utf8');
  await vi.waitFor(() => expect(given()).toBe('/pid 4711 /T /F\n'));
});
