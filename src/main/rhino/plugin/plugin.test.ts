import {
  existsSync,
  mkdirSync,
  readdirSync,
  readFileSync,
  statSync,
  utimesSync,
  writeFileSync,
} from 'node:fs';
import { dirname, join } from 'node:path';
import { expect, test } from 'vitest';
import { temporaryFolder } from '../../agent/testing/temporaryFolder';
import { ended, recordPrograms } from '../../os/testing/recordPrograms';
import type { RhinoInstance } from '../bridge';
import { testFacts } from '../testing/facts';
import { createRhinoPlugin, rhinoExePath } from './plugin';

const rhinoWith = (version: string): RhinoInstance => ({
  port: 48910,
  version,
  documents: [],
  command: null,
  outdated: false,
});

/** Simulates a Windows computer with Rhino 8, and an app that ships version 1.3.0 of the plugin. */
function windows(running: readonly RhinoInstance[] = [], tasks = '') {
  const home = temporaryFolder();
  const put = (path: string, content = '') => {
    mkdirSync(dirname(path), { recursive: true });
    writeFileSync(path, content);
  };
  const env = { ProgramFiles: join(home, 'Programs'), APPDATA: join(home, 'Roaming') };
  const { calls, runProcess } = recordPrograms(() => ended(tasks));
  const facts = testFacts({ platform: 'win32', home, env, runProcess });
  put(rhinoExePath(facts));
  put(join(facts.shippedPlugin, '1.3.0', 'net7', 'Dolva.rhp'), 'new');
  put(join(facts.shippedPlugin, '.DS_Store'));
  const folder = join(env.APPDATA, 'McNeel/Rhinoceros/packages/8.0/dolva-rhino');
  const install = (version: string) => {
    put(join(folder, version, 'net7', 'Dolva.rhp'), 'old');
    put(join(folder, 'manifest.txt'), `${version}\n`);
  };
  const plugin = createRhinoPlugin(facts, { listRhinoInstances: async () => running });
  return { facts, folder, put, install, plugin, calls };
}

test('the shipped version replaces all earlier ones, and Rhino must be restarted', async () => {
  const { folder, install, plugin } = windows([rhinoWith('1.2.0')]);
  install('1.1.0');
  install('1.2.0');
  expect(await plugin.status(true)).toMatchObject({ installedVersion: '1.2.0', restartRequired: false });
  expect(await plugin.install()).toEqual({
    enabled: true,
    installed: true,
    version: '1.3.0',
    installedVersion: '1.3.0',
    rhino: true,
    packagePath: folder,
    restartRequired: true,
    bridge: { running: true, version: '1.2.0', port: 48910 },
  });
  expect(readdirSync(folder).sort()).toEqual(['1.3.0', 'manifest.txt']);
  expect(readFileSync(join(folder, 'manifest.txt'), 'utf8')).toBe('1.3.0');
});

test('on a Mac, packages are in the Library, and Rhino is found in any folder', async () => {
  const runProcess = async () => ended('/Users/ada/Applications/Rhino 8.app\n');
  const facts = testFacts({ platform: 'darwin', runProcess });
  const plugin = createRhinoPlugin(facts, { listRhinoInstances: async () => [] });
  const { packagePath } = await plugin.status(true);
  expect(packagePath).toBe(
    join('/home/ada/Library/Application Support/McNeel/Rhinoceros/packages/8.0/dolva-rhino'),
  );
  expect(await plugin.findRhino()).toBe('/Users/ada/Applications/Rhino 8.app');
});

test('plugin files are only overwritten if they differ', async () => {
  const { folder, plugin, put } = windows();
  await plugin.install();
  const file = join(folder, '1.3.0', 'net7', 'Dolva.rhp');
  utimesSync(file, 1000, 1000);
  await plugin.install();
  expect(statSync(file).mtimeMs).toBe(1_000_000);
  put(file, 'damaged');
  await plugin.install();
  expect(readFileSync(file, 'utf8')).toBe('new');
});

test.each([
  ['rhino.exe   4711 Console', true],
  ['INFO: No tasks are running', false],
])('a running Rhino without the plugin must be restarted: %s', async (tasks, restartRequired) => {
  const { plugin, calls } = windows([], tasks);
  expect(await plugin.install()).toMatchObject({ installed: true, restartRequired });
  expect(calls).toEqual(['tasklist /FI IMAGENAME eq Rhino.exe /NH']);
});

test('nothing is installed without Rhino 8, or if this build has no plugin', async () => {
  const { facts, plugin } = windows();
  const on = (changes: object) =>
    createRhinoPlugin({ ...facts, ...changes }, { listRhinoInstances: async () => [] }).install();
  const refused = { enabled: false, installed: false };
  const noRhino = { ...refused, rhino: false, error: 'Rhino 8 is not installed on this computer.' };
  expect(await on({ platform: 'linux' })).toMatchObject(noRhino);
  expect(await on({ env: { ...facts.env, ProgramFiles: '/none' } })).toMatchObject(noRhino);
  expect(await on({ shippedPlugin: '/none' })).toMatchObject({
    ...refused,
    rhino: true,
    version: null,
    error: 'This build of Dolva has no Rhino plugin in it.',
  });
  expect(await plugin.isRhinoPluginInstalled()).toBe(false);
});

test('an upgrade installs a missing plugin, and removing it deletes all its files', async () => {
  const { folder, plugin, put } = windows();
  // The manifest names a version whose folder is missing.
  put(join(folder, 'manifest.txt'), '1.3.0');
  await plugin.upgrade();
  expect(await plugin.isRhinoPluginInstalled()).toBe(true);
  expect(await plugin.remove()).toMatchObject({ enabled: false, installed: false, version: '1.3.0' });
  expect(existsSync(folder)).toBe(false);
});
