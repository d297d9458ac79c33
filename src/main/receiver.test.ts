import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { ScriptedShell } from '../shell/scripted/ScriptedShell';
import type { HandlersOf } from './handlers/handler';
import { openPage } from './handlers/testing/openPage';
import { SettingsStore } from './settings';

let home: string;
beforeEach(() => {
  home = mkdtempSync(join(tmpdir(), 'dolva-receiver-'));
});
afterEach(() => rmSync(home, { recursive: true, maxRetries: 10 }));

const nothing = () => {};

function open(shell = new ScriptedShell(), write: () => void = nothing) {
  const handlers: HandlersOf<'terminals'> = {
    PTY_OPEN: () => ({ error: 'none' }),
    PTY_WRITE: write,
    PTY_RESIZE: nothing,
    PTY_CLOSE: nothing,
  };
  return openPage({ settings: new SettingsStore(home), terminals: { handlers } }, shell);
}

it('requires exactly one handler for each channel', () => {
  // @ts-expect-error: the handler for requests is missing.
  const fewer: HandlersOf<'updates'> = { UPDATE_INSTALL: nothing };
  // @ts-expect-error: the last handler belongs to another subject.
  const more: HandlersOf<'runs'> = { RUNS_ACTIVE: nothing, RUNS_STOPPED: nothing, PTY_CLOSE: nothing };
  expect([fewer, more]).toHaveLength(2);
});

it('accepts requests only from pages of open main windows', async () => {
  const shell = new ScriptedShell();
  const write = vi.fn();
  const page = open(shell, write);
  const overlay = shell.windows.createOverlay({ x: 0, y: 0, width: 1, height: 1 }).page;
  await expect(overlay.request('dolva:store:get', 'session:token')).rejects.toThrow('may not use Dolva');
  vi.spyOn(console, 'warn').mockImplementation(nothing);
  overlay.send('dolva:pty:write', 'id', 'rm -rf ~');
  expect(write).not.toHaveBeenCalled();

  await expect(page.request('dolva:store:get', 'ui.theme')).resolves.toBeNull();
  shell.opened[0]?.destroy();
  await expect(page.request('dolva:store:get', 'ui.theme')).rejects.toThrow('may not use Dolva');
});

it('returns error messages unchanged, and survives errors of sent messages', async () => {
  const page = open(new ScriptedShell(), () => Promise.reject(new Error('broken')));
  await expect(page.request('dolva:store:get', 5)).rejects.toThrow(
    new Error('A settings key must be a text.'),
  );
  await expect(page.request('dolva:pty:write', 'id', '')).rejects.toThrow('no request channel');
  const warn = vi.spyOn(console, 'warn').mockImplementation(nothing);
  page.send('dolva:pty:write', 'id', 'x');
  await vi.waitFor(() => expect(warn).toHaveBeenCalled());
});
