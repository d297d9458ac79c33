import { writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { posixTest } from '../../shell/testing/systems';
import { temporaryFolder } from '../agent/testing/temporaryFolder';
import { type RunProcess, runProcess } from './process';
import { createPython, pythonMissing } from './python';

const PATH = 'C:\\Users\\Jürgen\\python.exe';

/** Simulates Windows with the given programs. All others are missing. */
function windows(programs: Readonly<Record<string, string>>, env = {}) {
  const asked: string[] = [];
  const runProcess: RunProcess = async ({ file }) => {
    asked.push(file);
    const stdout = programs[file] ?? '';
    return { stdout, stderr: '', exit_code: stdout ? 0 : 127, timed_out: false, pid: 1 };
  };
  return { asked, python: createPython('win32', env, runProcess) };
}

test('on Windows, finds Python 3 once and starts it by its full path', async () => {
  const found = `[3, "${PATH.replaceAll('\\', '\\\\').replace('ü', '\\u00fc')}"]\r\n`;
  const { asked, python } = windows({ python: '[2, "C:\\\\python27.exe"]\r\n', py: found });
  expect(await python.pythonCommand(['run.py'])).toEqual({ file: PATH, args: ['run.py'] });
  await python.pythonCommand([]);
  expect(asked).toEqual(['python', 'py']);
  expect(await windows({}).python.pythonCommand([])).toBeNull();
  const named = windows({}, { DOLVA_PYTHON: 'D:\\python.exe' });
  expect(await named.python.pythonCommand([])).toEqual({ file: 'D:\\python.exe', args: [] });
});

test.each([
  ['darwin', '/bin/bash', '/bin/zsh'],
  ['linux', '/usr/bin/zsh', '/usr/bin/zsh'],
  ['linux', '/usr/bin/fish', '/bin/bash'],
] as const)('on %s with %s, a login shell of %s finds it', async (platform, SHELL, file) => {
  const python = createPython(platform, { SHELL }, windows({}).asked as never);
  expect(await python.pythonCommand(['a b'])).toMatchObject({ file, args: ['-lc', /python3/, {}, 'a b'] });
});

posixTest.each([
  ['without them', 'exit 2', undefined, { exit_code: 127, stdout: '' }],
  ['with them', 'echo /Library/Developer/CommandLineTools', undefined, { exit_code: 0, stdout: '3 a b\n' }],
  ['without them, but with another Python', 'exit 2', '/bin/echo', { exit_code: 0, stdout: 'a b\n' }],
])('a Mac never offers to install developer tools: %s', async (_case, answer, DOLVA_PYTHON, result) => {
  const folder = temporaryFolder();
  const put = (name: string, script: string) =>
    writeFileSync(join(folder, name), `#!/bin/sh\n${script}\n`, { mode: 0o755 });
  put('xcode-select', answer);
  const { args } = (await createPython('darwin', {}, runProcess).pythonCommand(['a', 'b'])) ?? {};
  // Only the login shell is left out, because it would reset PATH.
  const command = args?.[1]?.replaceAll('/usr/bin/python3', join(folder, 'python3')) ?? '';
  put('python3', 'echo "3 $*"');
  const env = { PATH: `${folder}:${process.env.PATH}`, ...(DOLVA_PYTHON && { DOLVA_PYTHON }) };
  const run = await runProcess({ file: 'sh', args: ['-c', command, 'x', 'a', 'b'], env, timeoutMs: 10_000 });
  expect(run).toMatchObject(result);
});

test.each([
  [127, '', true],
  [9009, '', true],
  [1, 'Python was not found; run without arguments to install', true],
  [1, 'xcode-select: note: No developer tools were found, requesting install.', true],
  [1, 'Traceback', false],
])('exit %d with %j', (exit_code, stderr, isMissing) => {
  expect(pythonMissing({ exit_code, stderr })).toBe(isMissing);
});
