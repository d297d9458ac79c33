import { mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { ScriptedShell } from '../shell/scripted/ScriptedShell';
import { posixTest } from '../shell/testing/systems';
import type { Core } from './core';
import { installHelper } from './os/accessibility/testing/installHelper';
import { startCore } from './start';

let userData: string;
let shell: ScriptedShell;
let core: Core | null;

beforeEach(() => {
  userData = mkdtempSync(join(tmpdir(), 'dolva-start-'));
  writeFileSync(join(userData, 'icon.png'), '');
  shell = new ScriptedShell({ folders: { userData, home: userData, resources: userData } });
  core = null;
});
afterEach(() => {
  core?.owner.end();
  rmSync(userData, { recursive: true, maxRetries: 10 });
});

test('a second process opens nothing and exits', async () => {
  shell = new ScriptedShell({ folders: { userData }, firstInstance: false });
  expect(await startCore({ shell, platform: 'linux' })).toBeNull();
  expect(shell.opened).toEqual([]);
  expect(shell.quitCount).toBe(1);
});

test('a second start restores the minimised window, and an app in the Dock stays open without windows', async () => {
  shell = new ScriptedShell({
    folders: { userData, home: userData, resources: userData },
    standsInDock: true,
  });
  core = await startCore({ shell, platform: 'darwin' });
  const [window] = shell.opened;
  window?.minimize();
  shell.app.onSecondStart.emit();
  expect(window?.history).toEqual(['restore', 'focus']);
  window?.close();
  expect(shell.quitCount).toBe(0);
  shell.app.onSecondStart.emit();
  expect(shell.opened).toHaveLength(1);
  shell.app.onActivate.emit();
  expect(shell.opened).toHaveLength(2);
});

test('on a Mac the app quits with its last window, since nothing in the Dock would bring it back', async () => {
  core = await startCore({ shell, platform: 'darwin' });
  shell.opened[0]?.close();
  expect(shell.quitCount).toBe(1);
});

test('quitting with a running agent waits for its page, then cleans up once and in order', async () => {
  core = await startCore({ shell, platform: 'linux' });
  if (!core) throw new Error('The app is running already.');
  const calls: string[] = [];
  const record = (
    name: 'desktop' | 'agent' | 'terminals' | 'archicad' | 'revit' | 'rhino' | 'modelIndex' | 'sync',
  ) => {
    const part: { stop(): unknown } = core?.[name] ?? { stop: () => {} };
    const { stop } = part;
    vi.spyOn(part, 'stop').mockImplementation(() => {
      calls.push(name);
      return stop();
    });
  };
  const parts = [
    'desktop',
    'agent',
    'terminals',
    'archicad',
    'revit',
    'rhino',
    'modelIndex',
    'sync',
  ] as const;
  parts.forEach(record);
  const page = shell.opened[0]?.page;
  page?.send('dolva:runs:active', 1);

  shell.app.quit();
  shell.app.quit();
  expect(calls).toEqual([]);
  expect(page?.pushed).toEqual([['RUNS_STOP_ALL', 1, []]]);

  page?.send('dolva:runs:stopped', 1);
  await vi.waitFor(() => expect(shell.quitCount).toBe(1));
  expect(calls).toEqual(parts);
  expect(core.owner.ended).toBe(true);
});

posixTest('a command that captures the screen waits for the user’s permission', async () => {
  installHelper(join(userData, 'ax'), 'dolva-ax.exe', { probe: { uia: true, capture: 'blank' } });
  writeFileSync(join(userData, 'icon.ico'), '');
  shell = new ScriptedShell({ folders: { userData, home: userData, resources: userData }, packaged: true });
  core = await startCore({ shell, platform: 'win32' });
  const page = shell.opened[0]?.page;
  const ctx = { project_id: null, roots: [userData], run_id: 'run', chat_id: 'chat' };
  const payload = { commands: ['dolva-capture-window.ps1'] };
  const answer = page?.request('dolva:tool:exec', { call_id: 'call', kind: 'shell_call', payload, ctx });
  const [, request] = await vi.waitUntil(() => page?.pushed.find(([key]) => key === 'APPROVAL_REQUEST'));
  expect(request).toMatchObject({ kind: 'os_permission_screen', call_id: 'call', run_id: 'run' });
  page?.send('dolva:approval:respond', (request as { id: string }).id, false);
  expect(await answer).toMatchObject({ ok: false, error: { code: 'permission_denied' } });
});

test('pages without an open window get no responses', async () => {
  core = await startCore({ shell, platform: 'linux' });
  const overlay = shell.windows.createOverlay({ x: 0, y: 0, width: 10, height: 10 });
  await expect(overlay.page.request('dolva:store:get', 'ui.theme')).rejects.toThrow();
  await expect(shell.opened[0]?.page.request('dolva:store:get', 'ui.theme')).resolves.toBeNull();
});
