import { chmodSync, existsSync, mkdirSync, readFileSync, writeFileSync } from 'node:fs';
import { join, resolve } from 'node:path';
import { expect, test, vi } from 'vitest';
import { posixTest } from '../../../shell/testing/systems';
import { temporaryFolder } from '../../agent/testing/temporaryFolder';
import { ended, recordPrograms } from '../../os/testing/recordPrograms';
import { windowsRegistry } from '../../os/testing/windowsRegistry';
import { testFacts } from '../testing/facts';
import { archicadProcessScan, archicadVersionCheck, installedArchicads, launchArchicad } from './installs';

/**
 * Simulates a Windows with these versions of Archicad. Each program writes its arguments to a file when it is
 * started.
 */
function windows(...names: readonly string[]) {
  const ProgramFiles = temporaryFolder();
  for (const name of names) {
    const folder = join(ProgramFiles, 'Graphisoft', name);
    mkdirSync(folder, { recursive: true });
    writeFileSync(join(folder, 'Archicad.exe'), '#!/bin/sh\nprintf %s "$*" > "$0.got"\n');
    chmodSync(join(folder, 'Archicad.exe'), 0o755);
  }
  mkdirSync(join(ProgramFiles, 'Graphisoft/Archicad 30'), { recursive: true });
  const programOf = (name: string) => join(ProgramFiles, 'Graphisoft', name, 'Archicad.exe');
  return { facts: testFacts({ platform: 'win32', env: { ProgramFiles } }), programOf };
}

test('picks the oldest Archicad that can read a project', async () => {
  const { facts } = windows('ARCHICAD 28 INT', 'Archicad 27', 'Archicad 26', 'Viewer 29');
  expect((await installedArchicads(facts)).map(({ version }) => version)).toEqual([27, 28]);
  const pick = async (version: number | null) =>
    (await archicadVersionCheck(facts, '/plans/House.pln', version)).archicad?.version;
  expect(await Promise.all([26, 27, 28, null].map(pick))).toEqual([27, 27, 28, 28]);
  expect(await archicadVersionCheck(facts, '/plans/House.pln', 29)).toEqual({
    archicad: null,
    fileVersion: 29,
    several: true,
    problem:
      'House.pln was saved in Archicad 29, and the newest Archicad on this computer is 28. Archicad cannot open a project saved in a newer version: install Archicad 29 to open it.',
  });
  const without = await archicadVersionCheck(testFacts(), '/plans/House.pln', 29);
  expect(without).toMatchObject({ archicad: null, problem: null, several: false });
});

test('finds an Archicad on another disk by its registry entry', async () => {
  const disk = temporaryFolder();
  const folder = join(disk, 'Büro/ARCHICAD 28');
  mkdirSync(join(folder, 'Uninstall.AC'), { recursive: true });
  writeFileSync(join(folder, 'Archicad.exe'), '');
  const key = 'HKLM\\SOFTWARE\\WOW6432Node\\Microsoft\\Windows\\CurrentVersion\\Uninstall';
  const runProcess = windowsRegistry({
    [`${key}\\Word`]: { DisplayName: 'Word', InstallLocation: disk },
    [`${key}\\AC28`]: {
      DisplayName: 'ARCHICAD 28 GER',
      UninstallString: `"${join(folder, 'Uninstall.AC/Uninstaller.exe')}" -x`,
    },
  });
  const { facts } = windows('Archicad 27');
  const installs = await installedArchicads({ ...facts, runProcess });
  expect(installs[1]).toEqual({ version: 28, program: join(folder, 'Archicad.exe') });
});

test('finds an Archicad on a Mac through Spotlight', async () => {
  const folder = join(temporaryFolder(), 'Applications/Archicad 28');
  const program = join(folder, 'Archicad 28.app');
  mkdirSync(program, { recursive: true });
  const found = ['/Volumes/Archicad 28/Archicad Installer.app', program, ''].join('\n');
  const { calls, runProcess } = recordPrograms(() => ended(found));
  const installs = await installedArchicads(testFacts({ platform: 'darwin', runProcess }));
  expect(installs).toEqual([{ version: 28, program }]);
  expect(calls).toEqual([
    expect.stringMatching(/^\/usr\/bin\/mdfind kMDItemContentType == .*'Archicad \*\.app'c/),
  ]);
});

posixTest(
  'Windows starts the picked version if several are installed, and otherwise opens the file with its default program',
  async () => {
    const { facts, programOf } = windows('Archicad 27', 'Archicad 28');
    const check = await archicadVersionCheck(facts, '/plans/My House.pln', 27);
    expect(await launchArchicad(facts, '/plans/My House.pln', check)).toBeNull();
    const got = `${programOf('Archicad 27')}.got`;
    await vi.waitUntil(() => existsSync(got) && readFileSync(got, 'utf8') !== '');
    expect(readFileSync(got, 'utf8')).toBe('/plans/My House.pln');

    const openWithSystem = vi.fn(async () => 'No program for it.');
    const one = { ...check, several: false };
    expect(await launchArchicad({ ...facts, openWithSystem }, '/plans/a.pln', one)).toBe(
      'No program for it.',
    );
    const lost = { ...check, archicad: { version: 27, program: programOf('Archicad 99') } };
    expect(await launchArchicad(facts, '/plans/a.pln', lost)).toMatch(/ENOENT/);
  },
);

test('macOS starts Archicad in the background or as a separate instance, and reports failures', async () => {
  let result = ended();
  const { calls, runProcess } = recordPrograms(() => result);
  const facts = testFacts({ platform: 'darwin', runProcess });
  const program = '/Applications/Graphisoft/Archicad 28/Archicad 28.app';
  const check = { archicad: { version: 28, program }, fileVersion: 28, problem: null, several: false };
  await launchArchicad(facts, '/plans/a.pln', check, { separateInstance: true });
  await launchArchicad(facts, '/plans/a.pln', { ...check, archicad: null }, { foreground: true });
  const file = resolve('/plans/a.pln');
  expect(calls).toEqual([`/usr/bin/open -g -n -a ${program} ${file}`, `/usr/bin/open ${file}`]);

  result = ended('said', 'one\n\n two \nthree\nfour\n', 1);
  expect(await launchArchicad(facts, '/plans/a.pln', check)).toBe('two · three · four');
  result = ended('', '', 3);
  expect(await launchArchicad(facts, '/plans/a.pln', check)).toBe('open exited with code 3');
});

const APP = '/Applications/Graphisoft/Archicad 28/Archicad 28.app/Contents/MacOS/Archicad';

test.each<[NodeJS.Platform, string, object]>([
  ['darwin', `  12 ${APP}  \n 7 /usr/bin/Archicad\n`, { running: true, pids: [12] }],
  [
    'darwin',
    ' 9 /Applications/GRAPHISOFT/ARCHICAD 26/ARCHICAD 26.app/Contents/MacOS/ARCHICAD\n',
    { running: true, pids: [9] },
  ],
  ['darwin', ` 12 /Volumes/Archicad Installer.app/Contents/MacOS/Archicad\n`, { running: false, pids: [] }],
  ['win32', '"Archicad.exe","4711","Console","1","9 K"\r\n', { running: true, pids: [4711] }],
  ['win32', '"Archicad.exe",?\r\n', { running: true, pids: null }],
  ['win32', 'INFO: No tasks are running.\r\n', { running: false, pids: [] }],
])('finds the processes on %s: %s', async (platform, stdout, expected) => {
  const runProcess = async () => ended(stdout);
  expect(await archicadProcessScan({ platform, runProcess })).toEqual(expected);
});

test('reports that the system can’t list its processes', async () => {
  const runProcess = async () => ended(APP, '', 1);
  expect(await archicadProcessScan({ platform: 'darwin', runProcess })).toEqual({
    running: false,
    pids: null,
  });
});
