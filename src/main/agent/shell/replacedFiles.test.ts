import { existsSync, mkdirSync, readdirSync, readFileSync, writeFileSync } from 'node:fs';
import { dirname, join } from 'node:path';
import { expect } from 'vitest';
import type { ShellCallResult } from '../../../shared/records/tools';
import { posixTest } from '../../../shell/testing/systems';
import { openAgent } from '../testing/openAgent';

/** Runs a command in a project with these files. Returns its result and the texts of all files afterwards. */
async function runWith(
  files: Readonly<Record<string, string>>,
  command: string,
  shell = '/bin/sh',
  timeout_ms = 60_000,
) {
  const { call, home } = openAgent({ env: { ...process.env, SHELL: shell } });
  const project = join(home, 'project');
  for (const [name, text] of Object.entries(files)) {
    mkdirSync(dirname(join(project, name)), { recursive: true });
    writeFileSync(join(project, name), text);
  }
  const answer = await call('shell_call', { commands: [command], timeout_ms }, { roots: [project] });
  const { output } = (answer as { result: ShellCallResult }).result; // The command always has a result.
  const textsIn = (folder: string) =>
    readdirSync(folder, { recursive: true, withFileTypes: true })
      .filter((entry) => entry.isFile())
      .map((entry) => readFileSync(join(entry.parentPath, entry.name), 'utf8'))
      .sort();
  const copies = join(home, 'Dolva', 'replaced');
  return { ...output[0], texts: textsIn(project), copies: existsSync(copies) ? textsIn(copies) : [] };
}

const letters = [...'ABCDEFGHIJKL'];
const drawings = Object.fromEntries(letters.map((letter) => [`Plans/${letter}/plan.pdf`, letter]));
const shells = ['/bin/sh', '/bin/bash', '/bin/zsh'].filter((shell) => existsSync(shell));

posixTest.each(
  shells.flatMap((shell) =>
    [
      'for f in Plans/*/plan.pdf; do mv "$f" Plans/$(basename "$f"); done',
      'find Plans -mindepth 2 -type f -exec mv {} Plans/ \\;',
      'set -e; find Plans -mindepth 2 -type f | xargs -I{} mv {} Plans/',
      'mv Plans/*/plan.pdf Plans/',
    ].map((command) => [shell, command]),
  ),
)('%s keeps all drawings of the same name: %s', async (shell, command) => {
  const { outcome, stderr = '', texts, copies } = await runWith(drawings, command, shell);
  expect(outcome).toEqual({ type: 'exit', exit_code: 0 });
  expect([...texts, ...copies].sort()).toEqual(letters);
  const [, folder = ''] = /kept for 30 days in (.+)/.exec(stderr) ?? [];
  expect(readdirSync(folder)).toHaveLength(copies.length);
});

posixTest.each([
  'for f in Plans/*/plan.pdf; do mv "$f" Plans/; done',
  'find Plans -mindepth 2 -type f -exec mv {} Plans/ \\;',
])('a login shell within a command keeps all drawings of the same name: %s', async (command) => {
  const { texts, copies } = await runWith(drawings, `bash -lc '${command}'`, '/bin/bash');
  expect([...texts, ...copies].sort()).toEqual(letters);
});

posixTest('a command that is stopped while it replaces a file says where the former file is', async () => {
  const { stderr, copies } = await runWith({ b: '2' }, 'mkfifo a; cp a b', '/bin/sh', 3000);
  expect(copies).toEqual(['2']);
  expect(stderr).toMatch(/kept for 30 days in .*replaced/);
});

/** Files that contain their own path. */
const folders = Object.fromEntries(
  [
    ...['a/x', 'a/P/x', 'a/P/.y/z', 'b/x'],
    ...['c/x', 'c/P/x', 'c/P/.y/z', 'c/P/other', 'c/a/x'],
    ...['-n', '-x/-n', "it's 1", "(x)/it's 1"],
  ].map((path) => [path, path]),
);

posixTest.each<readonly [command: string, replaced: readonly string[]]>([
  ['cp a/x c', ['c/x']],
  ['cp a/x b/x c', ['a/x', 'c/x']],
  ['mv -v a/x c/x', ['c/x']],
  ['mv -f a/x c -v', ['c/x']],
  ['cp -r a c', ['c/a/x']],
  ['cp -r a/. b/. c', ['a/x', 'c/P/.y/z', 'c/P/x', 'c/x']],
  ['cp -r a/P/.. c', ['c/P/.y/z', 'c/P/x', 'c/x']],
  // On macOS, this replaces the content of c, and on Linux, that of c/a.
  ['cp -r a/ c', ['c/P/.y/z', 'c/P/x', 'c/a/x', 'c/x']],
  ['ln -s . a/P/circle; ln -s . c/P/circle; cp -RP a/P c', ['c/P/.y/z', 'c/P/x']],
  ['ln -s missing b/P; mv b/P c/x', ['c/x']],
  ['ln -s ../c/x b/link; cp a/x b/link', ['c/x']],
  ['printf 1 | cp /dev/stdin c/x; grep 1 c/x', ['c/x']],
  ['mv -- -n -x', ['-x/-n']],
  ['mv it* "(x)"', ["(x)/it's 1"]],
  ['cp a/x c/new; mv c/P b; cp a/x a/x || true', []],
  ['mv a c || true', []],
])('nothing is lost by %s', async (command, replaced) => {
  const { outcome, texts, copies } = await runWith(folders, command);
  expect(outcome).toEqual({ type: 'exit', exit_code: 0 });
  expect([...texts, ...copies]).toEqual(expect.arrayContaining(Object.values(folders)));
  expect(copies).toEqual(replaced);
});

posixTest.each([
  ['mv -v -t c a/x', /write it without -t, as mv SOURCE\.\.\. TARGET/],
  ['mv -ft c a/x', /without -ft/],
  ['cp -rt c a/P', /without -rt/],
  ['cp -rT a c', /without -rT/],
  ['cp --target-directory=c a/x', /without --target-directory=c/],
  ['cp --no-target -r a c', /without --no-target/],
  ['cp --parents a/x c', /without --parents/],
  ['mv -b -S .old a/x c', /without -S/],
  ['mv a/x b/x c/x', /./],
  ['mv a', /./],
  ['DOLVA_REPLACED=a/x/y; mv a/x c', /no copy of .*c\/x could be kept/],
])('does nothing, and says so: %s', async (command, message) => {
  const { outcome, stderr, texts } = await runWith(folders, command);
  expect(outcome).not.toEqual({ type: 'exit', exit_code: 0 });
  expect(stderr).toMatch(message);
  expect(texts).toEqual(Object.values(folders).sort());
});
