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
      'set -e; find Plans -mindepth 2 -type f | xargs -P 8 -I{} mv {} Plans/',
      'for f in Plans/*/plan.pdf; do mv "$f" Plans/ & done; wait',
    ].map((command) => [shell, command]),
  ),
)('%s keeps all drawings of the same name: %s', async (shell, command) => {
  const { outcome, stderr = '', texts, copies } = await runWith(drawings, command, shell);
  expect(outcome).toEqual({ type: 'exit', exit_code: 0 });
  expect([...texts, ...copies].sort()).toEqual(letters);
  const places = [...stderr.matchAll(/^mv replaced Plans\/plan\.pdf\. .* for 30 days: (.+)$/gm)];
  expect(places.map(([, path = '']) => readFileSync(path, 'utf8')).sort()).toEqual(copies);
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

const LONG = `${'x'.repeat(251)}.txt`;

posixTest.each<readonly [string, Readonly<Record<string, string>>, string, readonly string[], RegExp]>([
  [
    'several at once',
    drawings,
    'mv Plans/*/plan.pdf Plans/',
    [],
    /^mv did nothing.*same name:\n {2}plan\.pdf\n$/,
  ],
  ['a copy', { a: '1', b: '2' }, 'cp a b', ['2'], /^cp replaced b\./],
  ['a pipe', { b: '2' }, 'printf 1 | cp /dev/stdin b; cat b >&2', ['2'], /^cp replaced b\..*\n1$/],
  [
    'files in a folder',
    { 'a/P/x': '1', 'a/P/.y/z': '2', 'P/x': '3', 'P/.y/z': '4', 'P/other': '5' },
    'ln -s . P/circle; ln -s . a/P/circle; cp -RP a/P .',
    ['3', '4'],
    /^cp replaced \.\/P\/x\. .*\/P\/x$/m,
  ],
  ['what a folder contains', { 'a/x': '1', x: '2' }, 'cp -r a/./ .', ['2'], /^cp replaced \.\/x\./],
  ['a link without a target', { b: '2' }, 'ln -s missing a; mv a b', ['2'], /^mv replaced b\./],
  ['options', { a: '1', 'x/a': '2' }, 'mv -ft x a', ['2'], /^mv replaced x\/a\./],
  ['names like options', { '-n': '1', '-x/-n': '2' }, 'mv -- -n -x', ['2'], /^mv replaced \.\/-x\/-n\./],
  [
    'line breaks',
    { "it's\n1": '1', "x\ny/it's\n1": '2' },
    'mv it* x*',
    ['2'],
    /^mv replaced x\ny\/it's\n1\./,
  ],
  [
    'names that are too long for a number',
    { [`a/${LONG}`]: '1', [`b/${LONG}`]: '2', [`c/${LONG}`]: '3' },
    'for f in */*; do mv "$f" .; done',
    ['1', '2'],
    /^mv replaced .*\nmv replaced .* \(3\)\.txt\n$/,
  ],
  ['nothing to replace', { a: '1', b: '2', 'c/d': '3' }, 'mv a c; mv -n b c/d; cp b b 2>&1', [], /^$/],
  ['a PATH that is set anew', { a: '1', b: '2' }, 'PATH=/usr/bin:/bin; mv a b', [], /^$/],
  [
    'a folder for copies that can’t be made',
    { a: '1', b: '2' },
    'DOLVA_REPLACED=a/x; mv a b',
    [],
    /did nothing/,
  ],
])('keeps what a command replaces: %s', async (_, files, command, expected, message) => {
  const { stderr, copies } = await runWith(files, command);
  expect(copies).toEqual(expected);
  expect(stderr).toMatch(message);
});
