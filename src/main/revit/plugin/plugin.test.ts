import { existsSync, mkdirSync, readdirSync, readFileSync, writeFileSync } from 'node:fs';
import { dirname, join, sep } from 'node:path';
import { expect, test, vi } from 'vitest';
import { pyRevitNote } from '../../../shared/cad/revit/plugin';
import { temporaryFolder } from '../../agent/testing/temporaryFolder';
import type { ProcessResult } from '../../os/process';
import { ended, recordPrograms } from '../../os/testing/recordPrograms';
import { type RevitInstance, revitInstanceFromStatus } from '../bridge';
import { extensionReply } from '../testing/extensionReply';
import { testFacts } from '../testing/facts';
import { createRevitPlugin } from './plugin';

const OWN = '[core]\nuserextensions = ["C:\\\\Own"]\n';

/**
 * Simulates a Windows computer with Revit 2025 and a pyRevit that stores its settings as the real one does.
 */
function windows({ hasPyRevit = true } = {}) {
  const home = temporaryFolder();
  const at = (...parts: string[]) => join(home, ...parts);
  const put = (path: string, content = '') => {
    mkdirSync(dirname(path), { recursive: true });
    writeFileSync(path, content);
    return path;
  };
  const env = {
    ProgramFiles: at('Programs'),
    ProgramData: at('Shared'),
    APPDATA: at('Roaming'),
    PATH: 'C:\\W',
  };
  const cli = at('Roaming/pyRevit-Master/bin/pyrevit.exe');
  const config = at('Roaming/pyRevit/pyRevit_config.ini');
  const installRevit = (year: number) => put(at(`Programs/Autodesk/Revit ${year}/Revit.exe`));
  installRevit(2025);
  installRevit(2019);
  if (hasPyRevit) put(cli);
  put(config, OWN);

  const pc = {
    revitRuns: false,
    /** Year of the newest Revit that pyRevit supports. */
    newestSupported: 2027,
    version: '7.0.0.26278',
    answering: [] as readonly RevitInstance[],
    reply: (): Response | null => extensionReply('1', { 'Dolva.extension/startup.py': 'start' }),
    /** Called for each program that is run. Its result replaces the simulated one. */
    answer: (_line: string): ProcessResult | undefined => undefined,
  };
  const work = (line: string): ProcessResult => {
    const settings = () => readFileSync(config, 'utf8');
    const [, change, folder = ''] = /paths (add|forget) (.*)/.exec(line) ?? [];
    const entry = `;ext ${folder.replaceAll(sep, '\\\\')}\n`;
    if (line === 'where pyrevit') return ended('', 'INFO: Could not find files', 1);
    if (line.endsWith('--version')) return ended(`pyrevit v${pc.version}+1\n`);
    if (line.startsWith('winget')) put(cli);
    if (line.startsWith('tasklist') && pc.revitRuns) return ended('Revit.exe 4711');
    if (line.includes(' attach ')) {
      for (const name of readdirSync(at('Programs/Autodesk'))) {
        if (name > `Revit ${pc.newestSupported}`) continue;
        const addin = at('Roaming/Autodesk/Revit/Addins', name.replace('Revit ', ''), 'pyRevit.addin');
        put(addin, '<Assembly>C:\\bin\\engines\\IPY342\\loader.dll</Assembly>');
      }
    }
    if (change === 'add' && settings().includes(entry)) return ended('', 'Path already exists', 1);
    if (change === 'add') writeFileSync(config, settings() + entry);
    if (change === 'forget') writeFileSync(config, settings().replace(entry, ''));
    return ended();
  };
  const { calls, runProcess } = recordPrograms((line) => pc.answer(line) ?? work(line));
  const posted: unknown[] = [];
  const bridge = {
    listRevitInstances: async () => pc.answering,
    revitPost: async (port: number, route: string) => {
      posted.push([port, route]);
      return {};
    },
  };
  const backend = { askBackend: async () => pc.reply() };
  const plugin = createRevitPlugin(testFacts({ platform: 'win32', home, env, runProcess, backend }), bridge);
  const options = { userData: at('data') };
  const root = at('data/plugins/revit/extension');
  const legacy = at('Dolva/.skills/revit/extension');
  /** Returns the arguments of all calls to pyRevit since the last time. */
  const pyRevitCalls = () =>
    calls
      .splice(0)
      .filter((line) => line.startsWith(cli) && !line.endsWith('--version'))
      .map((line) => line.slice(cli.length + 1));
  return {
    pc,
    plugin,
    options,
    env,
    cli,
    config,
    root,
    legacy,
    pyRevitCalls,
    calls,
    posted,
    work,
    installRevit,
  };
}

test('pyRevit is installed, gets the extension, and is restored when the plugin is turned off', async () => {
  const { pc, plugin, options, env, cli, config, root, legacy, pyRevitCalls, calls, posted } = windows({
    hasPyRevit: false,
  });
  pc.answering = [
    revitInstanceFromStatus(48885, {
      bridge: { session: 's' },
      documents: [{ title: 'Barn' }, { title: 'House', active: true }],
    }),
  ];
  expect(await plugin.status(options.userData, false)).toMatchObject({ installed: false, error: null });
  expect(await plugin.enable(options)).toEqual({
    enabled: true,
    installed: true,
    version: '7.0.0.26278',
    skillsUpdated: false,
    error: null,
    pyrevit: { installed: true, version: '7.0.0.26278', cli, installedBy: 'dolva' },
    libraryPath: join(options.userData, 'plugins/revit/pyrevit-7.0.0.26278'),
    extensionPath: join(root, 'Dolva.extension'),
    revits: [{ year: 2025, path: expect.stringContaining('Revit 2025'), attached: true, engine: 'IPY342' }],
    routes: { host: '127.0.0.1', port: 48884, enabled: true },
    bridge: { reachable: true, session: 's', document: 'House', port: 48885 },
    restartRequired: false,
  });
  expect(calls.filter((line) => line.startsWith('winget'))).toEqual([
    'winget install --id pyRevit.pyRevit --exact --silent --accept-package-agreements --accept-source-agreements --disable-interactivity',
  ]);
  expect(pyRevitCalls()).toEqual([
    'attach master default --installed',
    `extensions paths add ${root}`,
    `extensions paths forget ${legacy}`,
    'extensions enable Dolva',
    'configs routes enable',
    'configs routes port 48884',
    'configs routes coreapi enable',
    'configs agent disable',
  ]);
  expect(posted).toEqual([[48885, 'reload']]);
  expect(env.PATH).toBe(`${dirname(cli)};C:\\W`);
  expect(readFileSync(config, 'utf8').startsWith(OWN)).toBe(true);

  // Turning the plugin on again doesn't change who installed pyRevit.
  await plugin.enable(options);
  pyRevitCalls();
  expect(await plugin.disable(options)).toMatchObject({ enabled: false, installed: false });
  expect(pyRevitCalls()).toEqual([`extensions paths forget ${root}`, 'configs routes disable']);
});

test.each([
  [true, []],
  [false, ['configs routes disable']],
])('turning the plugin off leaves pyRevit’s server as it was (on: %j)', async (enabled, expected) => {
  const { plugin, options, config, pyRevitCalls } = windows();
  writeFileSync(config, `${OWN}[routes]\nenabled = ${enabled}\n`);
  // The second time, Dolva has already turned the server on.
  for (let time = 0; time < 2; time += 1) await plugin.enable(options);
  pyRevitCalls();
  await plugin.disable(options);
  expect(pyRevitCalls().slice(1)).toEqual(expected);
});

test('problems of the installation are reported while the plugin is on', async () => {
  const { pc, plugin, options, work, pyRevitCalls, root } = windows();
  await plugin.enable(options);
  pc.revitRuns = true;
  pc.reply = () => null;
  pc.answer = (line) =>
    /attach|configs agent|enable Dolva/.test(line) ? ended('a\n\nb\n', 'c\nd\n', 1) : work(line);
  expect(await plugin.enable(options)).toMatchObject({
    installed: true,
    restartRequired: true,
    pyrevit: { installedBy: 'existing' },
    error: [
      "pyrevit attach reported an error (b · c · d); the installer's own attachment stands.",
      'Downloading the Revit extension failed: Sign in to Dolva to get the Revit extension.',
      'pyRevit did not confirm enabling the Dolva extension (b · c · d); it loads from the registered folder regardless.',
      'pyrevit configs agent disable failed (b · c · d).',
    ].join(' '),
  });
  pc.reply = () => extensionReply('1', {});
  await plugin.upgrade(options);
  const { error } = await plugin.status(options.userData, true);
  expect(error).toMatch(/^pyrevit attach reported an error/);
  expect(error).not.toContain('Downloading');
  pyRevitCalls();
  expect(await plugin.disable(options)).toMatchObject({ restartRequired: false, error: null });
  expect(pyRevitCalls()).toEqual([`extensions paths forget ${root}`, 'configs routes disable']);
});

test.each<[string, RegExp, ProcessResult, string]>([
  [
    'winget',
    /^winget/,
    ended('', 'No network', 5),
    'winget could not install pyRevit (exit 5): No network The pyR',
  ],
  [
    'winget, after a timeout',
    /^winget/,
    { ...ended(), timed_out: true, exit_code: 124 },
    'winget did not finish installing pyRevit within 10 minutes. The pyRevit installer',
  ],
  [
    'winget, without a result',
    /^winget/,
    ended('Found an existing package Already Installed.', '', 43),
    'pyRevit was installed, but its command line tool (pyrevit.exe) was not found.',
  ],
  ['attaching', /attach/, ended('', '', 1), 'pyRevit could not attach to the installed Revits: no output'],
  [
    'registering',
    /paths add/,
    ended('', 'denied', 1),
    'pyRevit could not register the extension folder: denied',
  ],
])('the plugin is not installed when this fails: %s', async (_case, program, answer, message) => {
  const { pc, plugin, options, work } = windows({ hasPyRevit: program.source !== '^winget' });
  pc.answer = (line) => (program.test(line) ? answer : work(line));
  await expect(plugin.enable(options)).rejects.toThrow(message);
  expect(await plugin.status(options.userData, false)).toMatchObject({ installed: false });
});

test('without an extension nothing is registered, and the message says what to do', async () => {
  const { pc, plugin, options, root, pyRevitCalls } = windows();
  pc.reply = () => null;
  await expect(plugin.enable(options)).rejects.toThrow(
    `The Revit extension could not be downloaded to ${join(root, 'Dolva.extension')}. Downloading the Revit extension failed: Sign in to Dolva to get the Revit extension. Check that you are signed in, then try again.`,
  );
  expect(pyRevitCalls()).toEqual(['attach master default --installed']);
});

test('an extension in its old folder is kept until no Revit uses it', async () => {
  const { pc, plugin, options, config, legacy, work, pyRevitCalls, posted } = windows();
  work(`paths add ${legacy}`);
  Object.assign(pc, { revitRuns: true, answering: [revitInstanceFromStatus(48884, {})] });
  await plugin.upgrade(options);
  expect([plugin.retirable(), pyRevitCalls(), posted]).toEqual([false, [], []]);

  Object.assign(pc, { revitRuns: false, answering: [], reply: () => extensionReply('1', {}) });
  await plugin.upgrade(options);
  expect(plugin.retirable()).toBe(true);
  expect(readFileSync(config, 'utf8')).toContain('plugins\\\\revit\\\\extension');

  pc.reply = () => new Response('', { status: 500 });
  await expect(plugin.upgrade(options)).rejects.toThrow('HTTP 500');
});

test('a Revit that is installed later gets pyRevit at the next sign-in, unless the user has detached all', async () => {
  const { plugin, options, pyRevitCalls, installRevit } = windows();
  await plugin.upgrade(options);
  expect(pyRevitCalls()).toEqual([]);
  await plugin.enable(options);
  installRevit(2027);
  pyRevitCalls();
  await plugin.upgrade(options);
  const { revits } = await plugin.status(options.userData, true);
  expect(revits.map(({ year, attached }) => [year, attached])).toEqual([
    [2025, true],
    [2027, true],
  ]);
  await plugin.upgrade(options);
  expect(pyRevitCalls()).toEqual(['attach master default --installed']);
});

test('a Revit that pyRevit doesn’t support yet is reported until pyRevit loads into it', async () => {
  const { pc, plugin, options, installRevit, pyRevitCalls } = windows();
  installRevit(2028);
  const note = async () => pyRevitNote(await plugin.status(options.userData, true));
  expect(pyRevitNote(await plugin.enable(options))).toMatch(/^pyRevit does not load in Revit 2028,/);
  expect(await note()).toMatch(/update pyRevit/);
  pyRevitCalls();
  await plugin.upgrade(options);
  await plugin.upgrade(options);
  expect(pyRevitCalls()).toEqual(['attach master default --installed']);
  Object.assign(pc, { newestSupported: 2028, version: '7.1.0.27001' });
  await plugin.upgrade(options);
  expect(await note()).toBeNull();
});

test('turning the plugin on and off quickly ends with the last choice', async () => {
  const { plugin, options } = windows();
  const statuses = await Promise.all([
    plugin.enable(options),
    plugin.disable(options),
    plugin.enable(options),
  ]);
  expect(statuses.map(({ installed }) => installed)).toEqual([true, false, true]);
});

test('the plugin only works on Windows', async () => {
  const askBackend = vi.fn();
  const home = temporaryFolder();
  const bridge = { listRevitInstances: async () => [], revitPost: async () => ({}) };
  const plugin = createRevitPlugin(testFacts({ platform: 'darwin', home, backend: { askBackend } }), bridge);
  await expect(plugin.enable({ userData: home })).rejects.toThrow(
    'The Revit plugin runs on Windows only: pyRevit and Revit are Windows applications.',
  );
  await plugin.upgrade({ userData: home });
  expect(askBackend).not.toHaveBeenCalled();
  expect(await plugin.disable({ userData: home })).toMatchObject({
    enabled: false,
    installed: false,
    revits: [],
  });
  expect([plugin.retirable(), existsSync(join(home, 'plugins'))]).toEqual([true, false]);
});
