import { expect, test, vi } from 'vitest';
import { ended } from '../../os/testing/recordPrograms';
import { type ShellFacts, shellEnvironment, shellInvocation } from './shellEnvironment';
import { createUserPath } from './userPath';

const factsOf = (platform: NodeJS.Platform, facts: Partial<ShellFacts> = {}): ShellFacts => ({
  platform,
  env: { PATH: '/usr/bin', SHELL: '/bin/fish', CI: '', SystemRoot: 'C:\\Windows' },
  helper: {
    helperEnvironment: () => ({ PATH: '/app/ax:/usr/bin', DOLVA_AX: '/app/ax/dolva-ax', OTHER: 'x' }),
    captureWindowScript: () => null,
  },
  ...facts,
});

test('each platform has its own shell', () => {
  const command = 'echo "$HOME"';
  const { stdin, ...powerShell } = shellInvocation(command, factsOf('win32'));
  expect(powerShell).toEqual({
    file: 'C:\\Windows\\System32\\WindowsPowerShell\\v1.0\\powershell.exe',
    args: ['-NoProfile', '-NonInteractive', '-ExecutionPolicy', 'Bypass', '-Command', '-'],
  });
  const [, script = ''] = /FromBase64String\('([^']+)'/.exec(stdin ?? '') ?? [];
  expect(Buffer.from(script, 'base64').toString('utf16le').split('\n')[0]).toBe(command);
  expect(shellInvocation(command, factsOf('linux'))).toEqual({ file: '/bin/fish', args: ['-lc', command] });
  expect(shellInvocation(command, factsOf('linux', { env: {} })).file).toBe('/bin/bash');
  expect(shellInvocation(command, factsOf('darwin'))).toEqual({ file: '/bin/zsh', args: ['-lc', command] });
  const helper = {
    helperEnvironment: () => ({}),
    captureWindowScript: () => "/Ada's apps/ax/dolva-capture-window",
  };
  expect(
    shellInvocation(command, factsOf('darwin', { helper }), '/Users/ada/.nvm/bin:/usr/bin').args[1],
  ).toBe(`export PATH='/Users/ada/.nvm/bin:/usr/bin'\nexport PATH='/Ada'\\''s apps/ax':"$PATH"\n${command}`);
});

test('commands find the native helper and run as non-interactive', () => {
  const env = shellEnvironment({ TERM: 'xterm', DOLVA_AX: 'mine', KEY: 'value' }, factsOf('darwin'));
  expect(env).toMatchObject({
    PATH: '/app/ax:/usr/bin',
    SHELL: '/bin/fish',
    CI: '1',
    TERM: 'dumb',
    DOLVA_AX: '/app/ax/dolva-ax',
    KEY: 'value',
  });
  expect(env).not.toHaveProperty('OTHER');
  expect(shellEnvironment({ PATH: '/bin:/app/ax' }, factsOf('darwin')).PATH).toBe('/bin:/app/ax');
});

test('finds the PATH of the terminal on a Mac in the output of its start files', async () => {
  const run = vi.fn(async () => ended('Welcome back, Ada!\n<path>/opt/conda/bin:/usr/bin</path>'));
  const userPath = createUserPath('darwin', run);
  expect([await userPath(), await userPath()]).toEqual(Array(2).fill('/opt/conda/bin:/usr/bin'));
  expect(run).toHaveBeenCalledTimes(1);
  expect(await createUserPath('darwin', async () => ended('', '', 124))()).toBeNull();
});
