import { existsSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { delimiter, join } from 'node:path';
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest';
import { Owner } from '../../shared/lifecycle';
import { type ScriptedPage, ScriptedShell } from '../../shell/scripted/ScriptedShell';
import type { Core } from '../core';
import { type CoreServices, standInServices } from '../services';
import { SettingsStore } from '../settings';
import { createMainWindows } from '../windows';
import type { HandlerGroup } from './handler';
import { registerIpcHandlers } from './registry';

const RUNS: HandlerGroup = { RUNS_ACTIVE: () => {}, RUNS_STOPPED: () => {} };

let home: string;
let shell: ScriptedShell;
let core: Core;
let page: ScriptedPage;
/** What the handlers called, and what it answers instead of its stand-in. */
let calls: (readonly [service: string, ...args: unknown[]])[];
let answers: Partial<Record<keyof CoreServices, (...args: never[]) => unknown>>;

beforeEach(() => {
  home = mkdtempSync(join(tmpdir(), 'dolva-registry-'));
  shell = new ScriptedShell({ folders: { home, userData: home } });
  calls = [];
  answers = { quitHeld: () => false };
  const settings = new SettingsStore(home);
  const windows = createMainWindows({
    shell,
    settings,
    platform: 'darwin',
    registerRunWindow: () => {},
    destroyOverlayWindow: () => {},
  });
  const standIns: Readonly<Record<string, unknown>> = { ...standInServices({ home }) };
  const services = new Proxy({} as CoreServices, {
    get: (_target, name: keyof CoreServices) => {
      const answer = answers[name] ?? standIns[name] ?? (() => undefined);
      return (...args: never[]) => {
        calls.push([name, ...args]);
        return (answer as (...given: never[]) => unknown)(...args);
      };
    },
  });
  core = { shell, settings, windows, services, platform: 'linux', home, owner: new Owner('core') };
  page = core.windows.createMainWindow().page as ScriptedPage;
});

afterEach(() => {
  vi.unstubAllEnvs();
  core.owner.end();
  rmSync(home, { recursive: true });
});

describe('the channels', () => {
  it('need exactly one handler each', () => {
    expect(() => registerIpcHandlers(core)).toThrow(/: dolva:runs:active \(0\), dolva:runs:stopped \(0\)$/);
    const doubled = { ...RUNS, APP_INFO: () => ({}) as never };
    expect(() => registerIpcHandlers(core, [doubled])).toThrow(/: dolva:app:info \(2\)$/);
  });
});

describe('the door', () => {
  beforeEach(() => registerIpcHandlers(core, [RUNS]));

  it('opens only to pages of live main windows', async () => {
    const overlay = shell.windows.createOverlay({ x: 0, y: 0, width: 1, height: 1 }).page;
    await expect(overlay.request('dolva:store:get', 'session:token')).rejects.toThrow('may not use Dolva');
    vi.spyOn(console, 'warn').mockImplementation(() => {});
    overlay.send('dolva:pty:write', 'id', 'rm -rf ~');
    expect(calls).toEqual([]);

    await expect(page.request('dolva:app:info')).resolves.toMatchObject({
      home_dir: home,
      app_version: '1.2.3',
    });
    core.windows.currentMainWindow()?.destroy();
    await expect(page.request('dolva:app:info')).rejects.toThrow('may not use Dolva');
  });

  it('passes a failure on in its own words, and survives that of a send', async () => {
    await expect(page.request('dolva:store:get', 5)).rejects.toThrow(
      new Error('A settings key must be a text.'),
    );
    await expect(page.request('dolva:pty:write', 'id', '')).rejects.toThrow('no request channel');
    const warn = vi.spyOn(console, 'warn').mockImplementation(() => {});
    answers.writeTerminal = () => Promise.reject(new Error('broken'));
    page.send('dolva:pty:write', 'id', 'x');
    await vi.waitFor(() => expect(warn).toHaveBeenCalled());
  });

  it.each([
    [
      ['dolva:app:open-path', '~/Project.PLN'],
      ['showInArchicad', '$HOME/Project.PLN'],
    ],
    [
      ['dolva:workspace:ensure-subagent', 'a', 'b', 5],
      ['ensureSubagentFolder', 'a', 'b', undefined],
    ],
    [
      ['dolva:user-commands:delete', null],
      ['deleteUserCommand', ''],
    ],
    [
      ['dolva:user-commands:set-active', 5, 'x'],
      ['setActiveUserCommands', '5', []],
    ],
    [
      ['dolva:perm:prompt', 'screen'],
      ['requestPermission', 'screen'],
    ],
    [
      ['dolva:models:index-start', 'p', ['/a', 5]],
      ['indexProjectModels', 'p', ['/a']],
    ],
    [
      ['dolva:models:index-start', 'p', '/a'],
      ['projectIndexStatus', 'p'],
    ],
    [
      ['dolva:models:archicad-view', 'p', 'v', 1, true],
      ['readArchicadViewDatabase', 'p', 'v', false, true],
    ],
    [
      ['dolva:archicad:changes', 'p', '9'],
      ['readJournalTail', 'p', 200],
    ],
    [
      ['dolva:rhino:select', 'p', ['1'], 1],
      ['rhinoUiCall', 'p', 'select', { ids: ['1'], add: false }],
    ],
    [
      ['dolva:rhino:undo', 'p'],
      ['rhinoEditCall', 'p', 'undo', {}, 'undo'],
    ],
  ])('shapes %j', async ([channel = '', ...args], expected) => {
    await page.request(String(channel), ...args);
    const [call] = calls;
    expect(JSON.parse(JSON.stringify(call).replace(home, '$HOME'))).toEqual(
      JSON.parse(JSON.stringify(expected)),
    );
  });

  it.each([
    ['dolva:perm:prompt', 'camera'],
    ['dolva:tool:run-ended', ''],
    ['dolva:app:open-external', 'file:///etc/passwd'],
  ])('ignores %s of %j', async (channel, value) => {
    expect(await page.request(channel, value)).toBeUndefined();
    expect([...calls, ...shell.openedAddresses]).toEqual([]);
  });

  it('keeps session keys as texts, apart from the settings', async () => {
    await page.request('dolva:store:set', 'session:a', null);
    await page.request('dolva:store:set', 'ui.a', null);
    expect(await page.request('dolva:store:get', 'session:a')).toBe('null');
    expect(await page.request('dolva:store:get', 'ui.a')).toBeNull();
    expect(core.settings.getSetting('session:a')).toBeNull();
  });

  it('opens dialogs for what the page wants to pick', async () => {
    answers.pathEntry = (path: string) => ({ path });
    shell.openAnswers.push(['/b', '/a']);
    expect(await page.request('dolva:dialog:open', { mode: 'folders' })).toEqual([
      { path: '/b' },
      { path: '/a' },
    ]);
    expect(shell.dialogsShown).toMatchObject([{ files: false, folders: true, several: true }]);
    expect(await page.request('dolva:dialog:open', { mode: 'any', multi: false })).toEqual([]);
    expect(shell.dialogsShown[1]).toMatchObject({ files: true, folders: true, several: false });
  });

  it('follows an explorer root for the page that opened it', async () => {
    const change = { root: '/a', dirs: [], files: [], overflow: true };
    answers.openExplorerRoot = (_owner: number, _folder: string, onChange: (value: unknown) => void) => {
      onChange(change);
      return { ok: true };
    };
    await page.request('dolva:explorer:open-root', '/a');
    expect(page.pushed).toEqual([['EXPLORER_CHANGED', change]]);
    expect(calls.at(-1)).toEqual(['trackRootOwner', page]);
  });
});

describe('plans and edits', () => {
  beforeEach(() => registerIpcHandlers(core, [RUNS]));

  it('go to the program of the file', async () => {
    const prepare = (path: string) => page.request('dolva:models:prepare-plan', path);
    answers.prepareArchicadPlan = (_path: string, progress: (message: string) => void) =>
      progress('Half way');
    expect(await prepare('model.3DM')).toMatchObject({ status: 'unsupported', app: 'rhino' });
    await prepare(' a.rvt ');
    await prepare('a.pln');
    expect(calls.map(([name]) => name)).toEqual(['prepareRevitPlan', 'prepareArchicadPlan']);
    expect(page.pushed).toEqual([['MODELS_PREPARE_PROGRESS', { path: 'a.pln', message: 'Half way' }]]);
  });

  it('carry the revision that Revit was last seen at', async () => {
    answers.revitLiveState = () => ({ revision: 'r1' });
    answers.revitOpIds = () => [3];
    expect(await page.request('dolva:revit:ops', 'a.rvt', {})).toMatchObject({ httpStatus: 400 });
    const batch = { operations: [{ op: 'revit.move' }, { op: 'revit.copy' }] };
    await page.request('dolva:revit:ops', 'a.rvt', batch);
    expect(calls.at(-1)).toEqual([
      'revitEditCall',
      'a.rvt',
      'ops',
      batch,
      'ops',
      [3],
      'revit.move, revit.copy',
    ]);
    await page.request('dolva:revit:undo', 'a.rvt');
    const body = {
      key: expect.any(String),
      steps: 1,
      expected: { revision: 'r1' },
      options: { activate: true },
    };
    expect(calls.at(-1)).toEqual(['revitEditCall', 'a.rvt', 'undo', body, 'undo', [], 'revit.undo']);
  });

  it('name Rhino’s pictures after their view', async () => {
    answers.rhinoCacheDirFor = () => join(home, 'cache');
    await page.request('dolva:rhino:capture', '/a.3dm', { view: 'Perspective 1', output: '/etc/x' });
    await page.request('dolva:rhino:capture', '/a.3dm');
    const outputs = calls.filter(([name]) => name === 'rhinoReadCall').map((call) => call[3]);
    expect(outputs).toEqual([
      { view: 'Perspective 1', output: join(home, 'cache/views/Perspective_1.png') },
      { output: join(home, 'cache/views/active.png') },
    ]);
  });

  it('bring Rhino to the front of a Mac once it shows what was asked for', async () => {
    const program = join(home, 'open');
    writeFileSync(program, `#!/bin/sh\necho "$@" >> '${home}/opened'\n`, { mode: 0o755 });
    vi.stubEnv('PATH', `${home}${delimiter}${process.env.PATH}`);
    registerIpcHandlers({ ...core, platform: 'darwin' }, [RUNS]);
    answers.rhinoUiCall = (_path: string, route: string) => ({
      status: route === 'command' ? 'ok' : 'failed',
    });
    await page.request('dolva:rhino:show', '/a.3dm', { panel: 'Layers' });
    expect(existsSync(join(home, 'opened'))).toBe(false);
    await page.request('dolva:rhino:show', '/a.3dm', { script: '_Zoom' });
    expect(readFileSync(join(home, 'opened'), 'utf8')).toBe('-a Rhino 8\n');
    const body = { script: '_Zoom', label: 'Open in Rhino' };
    expect(calls.at(-1)).toEqual(['rhinoUiCall', '/a.3dm', 'command', body]);
  });
});

describe('plugin switches', () => {
  beforeEach(() => registerIpcHandlers(core, [RUNS]));

  it('keep their place when the installer fails', async () => {
    core.settings.setSetting('pluginsArchicad', true);
    answers.disableArchicadAddon = () => Promise.reject(new Error('Archicad is running.'));
    expect(await page.request('dolva:plugins:set-archicad', false)).toMatchObject({
      enabled: true,
      loaded: [],
      error: 'Archicad is running.',
    });
    expect(core.settings.getSetting('pluginsArchicad')).toBe(true);
  });

  it.each([
    ['revit', 'enableRevitPlugin', { enabled: true }, 'pluginsRevit', true],
    ['rhino', 'installRhinoPlugin', { installed: true }, 'pluginsRhino', true],
    ['rhino', 'installRhinoPlugin', { installed: false }, 'pluginsRhino', false],
  ] as const)('of %s store what %s reached: %o', async (app, installer, status, key, stored) => {
    answers[installer] = () => status;
    expect(await page.request(`dolva:plugins:set-${app}`, true)).toEqual(status);
    expect(core.settings.getSetting(key)).toBe(stored);
    expect(calls.some(([name]) => name === 'releasePluginHolds')).toBe(stored);
  });
});
