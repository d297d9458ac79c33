import { expect, test } from 'vitest';
import { type ShellFacts, shellEnvironment, shellInvocation } from './shellEnvironment';

const factsOf = (platform: NodeJS.Platform, facts: Partial<ShellFacts> = {}): ShellFacts => ({
  platform,
  env: { PATH: '/usr/bin', SHELL: '/bin/fish', CI: '', SystemRoot: 'C:\\Windows' },
  helper: {
    helperEnvironment: () => ({ PATH: '/app/ax:/usr/bin', DOLVA_AX: '/app/ax/dolva-ax', OTHER: 'x' }),
    captureWindowScript: () => null,
  },
  ...facts,
});

test('each system has its own shell', () => {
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
  expect(shellInvocation(command, factsOf('darwin', { helper })).args[1]).toBe(
    `export PATH='/Ada'\\''s apps/ax':"$PATH"\n${command}`,
  );
});

test('commands find the native helper and know that nobody types', () => {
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
