import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest';
import type { LocalApprovalRequest } from '../../../shared/records/tools';
import { ScriptedShell, type ScriptedWindow } from '../../../shell/scripted/ScriptedShell';
import type { RunProcess } from '../process';
import { runWithToolContext } from '../toolContext';
import { createPermissions, type PermissionNeeds, type Permissions } from './permissions';

let shell: ScriptedShell;
let window: ScriptedWindow;
let permissions: Permissions;

beforeEach(() => {
  vi.useFakeTimers();
  shell = new ScriptedShell();
  window = shell.windows.createMain();
});
afterEach(() => {
  permissions.cancelPermissionWaits();
  vi.useRealTimers();
});

/** Requests permissions in a tool call. Returns "ok", or the code and message of the error. */
function ensure(needs: PermissionNeeds, runId = 'run', win: ScriptedWindow | undefined = window) {
  return runWithToolContext({ ...(win && { win }), callId: 'call', runId }, () =>
    permissions.ensurePermissions(needs).then(
      () => 'ok',
      ({ code, message }) => `${code}: ${message}`,
    ),
  );
}

const pushed = (channel: string) =>
  window.page.pushed.filter(([key]) => key === channel).map(([, record]) => record);
const requests = () => pushed('APPROVAL_REQUEST') as LocalApprovalRequest[]; // This channel carries only these requests.
const answerLast = (approved: boolean) => permissions.answerApproval(requests().at(-1)?.id ?? '', approved);
const soon = (milliseconds = 0) => vi.advanceTimersByTimeAsync(milliseconds);

describe('on a Mac', () => {
  const mac = { trusted: false, screen: 'denied', look: async () => {} };
  /** Questions shown by the system itself. */
  let prompts: string[];

  const runProcess: RunProcess = async ({ file, stdin = '' }) => {
    expect(file).toBe('osascript');
    if (stdin.includes('Prompt: true')) prompts.push('accessibility');
    if (stdin.includes('CGRequest')) prompts.push('screen');
    await mac.look();
    const stdout = `${stdin.includes('AXIsProcessTrusted') ? mac.trusted : mac.screen}\n`;
    return { stdout, stderr: '', exit_code: 0, timed_out: false, pid: 1 };
  };

  beforeEach(() => {
    Object.assign(mac, { trusted: false, screen: 'denied', look: async () => {} });
    prompts = [];
    const helper = { helperExecutable: () => null, helperProbe: vi.fn(), processIntegrity: vi.fn() };
    const { openAddress } = shell.system;
    permissions = createPermissions({ platform: 'darwin', runProcess, helper, openAddress });
  });

  it('asks once for all runs, and continues when the permission is granted', async () => {
    window.minimize();
    const calls = [ensure({ screen: true }), ensure({ screen: true }, 'other run')];
    await soon();
    expect(window.history).toEqual(['restore', 'show', 'focus']);
    expect(requests()).toEqual([
      {
        id: expect.any(String),
        kind: 'os_permission_screen',
        detail: expect.stringMatching(/^Dolva needs Screen Recording to see/),
        call_id: 'call',
        run_id: 'run',
      },
    ]);
    expect(prompts).toEqual(['screen']);
    expect(shell.openedAddresses).toEqual([
      'x-apple.systempreferences:com.apple.preference.security?Privacy_ScreenCapture',
    ]);

    // Only the system can report that the permission is granted.
    answerLast(true);
    await soon(2000);
    expect(pushed('APPROVAL_SETTLED')).toEqual([]);
    mac.screen = 'granted';
    await soon(500);
    expect(await Promise.all(calls)).toEqual(['ok', 'ok']);
    expect(pushed('APPROVAL_SETTLED')).toEqual([{ id: requests()[0]?.id, approved: true }]);
  });

  it('remembers a refusal for the rest of the run', async () => {
    const refused =
      'permission_denied: Accessibility permission is required for Dolva to control the mouse and keyboard. Dolva asked for access and it was not enabled. Allow Dolva in System Settings → Privacy & Security → Accessibility, then try again.';
    const first = ensure({ accessibility: true, screen: true });
    await soon();
    answerLast(false);
    expect(await first).toBe(refused);
    expect(await ensure({ accessibility: true })).toBe(refused);
    expect(requests()).toHaveLength(1);
    expect(pushed('APPROVAL_SETTLED')).toEqual([]);

    const next = ensure({ accessibility: true }, 'next run');
    await soon();
    expect(requests()).toHaveLength(2);
    mac.trusted = true;
    await soon(500);
    expect(await next).toBe('ok');
    // The permission was granted in between, so the run may ask again.
    expect(await ensure({ accessibility: true })).toBe('ok');
    mac.trusted = false;
    void ensure({ accessibility: true });
    await soon();
    expect(requests()).toHaveLength(3);
  });

  it('waits three minutes for the user', async () => {
    const call = ensure({ screen: true });
    await soon(179_999);
    expect(pushed('APPROVAL_SETTLED')).toEqual([]);
    await soon(1);
    expect(await call).toMatch(/^permission_denied: .* it was not enabled/);
    expect(pushed('APPROVAL_SETTLED')).toEqual([{ id: requests()[0]?.id, approved: false }]);
    expect(await ensure({ screen: true })).toMatch(/it was not enabled/);
    expect(requests()).toHaveLength(1);
  });

  it('stops waiting when the run is stopped or its window closes', async () => {
    const stopped = 'cancelled: Stopped while waiting for macOS permission';
    const first = ensure({ screen: true });
    await soon();
    permissions.cancelPermissionWaits('other run');
    permissions.cancelPermissionWaits('run');
    expect(await first).toBe(stopped);
    expect(pushed('APPROVAL_SETTLED')).toEqual([{ id: requests()[0]?.id, approved: false }]);

    // The run is stopped while the system is being queried.
    mac.look = async () => permissions.cancelPermissionWaits('early');
    expect(await ensure({ screen: true }, 'early')).toBe(stopped);
    mac.look = async () => {};
    expect(requests()).toHaveLength(1);

    const second = ensure({ screen: true }, 'next run');
    await soon();
    window.destroy();
    expect(await second).toBe(stopped);
  });

  it('fails immediately if the user can’t grant the permission', async () => {
    mac.screen = 'restricted';
    expect(await ensure({ screen: true })).toMatch(/restricted on this Mac by device management/);
    expect(prompts).toEqual([]);
    mac.screen = 'denied';
    window.destroy();
    expect(await ensure({ screen: true })).toBe(
      'permission_denied: Screen Recording permission is required for screenshots. Enable it in System Settings → Privacy & Security → Screen Recording.',
    );
    expect(prompts).toEqual(['screen']);
    expect(requests()).toEqual([]);
  });

  it('tells the settings how things stand', async () => {
    expect(await permissions.promptAccessibility()).toBe(false);
    mac.trusted = true;
    expect(await permissions.promptAccessibility()).toBe(true);
    expect(prompts).toEqual(['accessibility', 'accessibility']);
    expect(await permissions.permissionStatus()).toEqual({
      platform: 'darwin',
      accessibility: true,
      screen: 'denied',
      helper: false,
      input_driver_available: false,
      input_driver_error: expect.any(String),
    });
    await permissions.openPermissionSettings('accessibility');
    expect(shell.openedAddresses[0]).toMatch(/Privacy_Accessibility$/);
  });
});

describe('on Windows', () => {
  const GOOD = { uia: true, capture: 'no-window', captureError: '', inputDesktop: true, elevatedSelf: false };
  let probe: typeof GOOD | Error;
  let blocked: boolean;
  let isBuilt: boolean;
  const helperProbe = vi.fn(async () => {
    if (probe instanceof Error) throw probe;
    return probe;
  });
  const processIntegrity = vi.fn(async (pid: number) => ({
    pid,
    exists: true,
    integrity: 'high',
    self: 'medium',
    elevatedSelf: false,
    blocked,
  }));

  beforeEach(() => {
    probe = GOOD;
    blocked = false;
    isBuilt = true;
    helperProbe.mockClear();
    processIntegrity.mockClear();
    permissions = createPermissions({
      platform: 'win32',
      runProcess: () => Promise.reject(new Error('Nothing to run.')),
      helper: { helperExecutable: () => (isBuilt ? 'dolva-ax.exe' : null), helperProbe, processIntegrity },
      openAddress: shell.system.openAddress,
    });
  });

  it('caches only positive results for a while', async () => {
    const elevation = { pid: 7, app: 'Plan' };
    const needs = { accessibility: true, screen: true, elevation };
    await ensure(needs);
    await ensure(needs);
    expect([helperProbe, processIntegrity].map(({ mock }) => mock.calls.length)).toEqual([1, 1]);
    await soon(10_000);
    await ensure(needs);
    expect([helperProbe, processIntegrity].map(({ mock }) => mock.calls.length)).toEqual([2, 1]);

    await soon(30_000);
    probe = { ...GOOD, uia: false };
    await ensure({ screen: true });
    await ensure({ screen: true });
    expect(helperProbe).toHaveBeenCalledTimes(4);
  });

  it('asks the user to unlock the screen, and checks again on request', async () => {
    probe = { ...GOOD, capture: 'blank' };
    const call = ensure({ accessibility: true, screen: true });
    await soon();
    expect(requests().map(({ kind }) => kind)).toEqual(['os_permission_screen']);
    probe = GOOD;
    await permissions.requestPermission('elevation');
    await soon();
    expect(pushed('APPROVAL_SETTLED')).toEqual([]);
    await permissions.requestPermission('screen');
    expect(await call).toBe('ok');
  });

  it('asks for each app that runs as administrator', async () => {
    blocked = true;
    const plan = ensure({ elevation: { pid: 7, app: 'Plan' } });
    const other = ensure({ elevation: { pid: 8, app: '' } });
    expect(await ensure({ elevation: { pid: 0, app: 'Plan' } })).toBe('ok');
    await soon();
    expect(requests().map(({ detail }) => detail.split('.')[0])).toEqual([
      'Plan is running as administrator',
      'This app is running as administrator',
    ]);
    answerLast(false);
    expect(await other).toMatch(
      /^permission_denied: The app runs as .* the app is still elevated. Restart The/,
    );
    blocked = false;
    await soon(1000);
    expect(await plan).toBe('ok');
  });

  it('doesn’t ask for permissions that the user can’t grant', async () => {
    probe = new Error('helper crashed');
    expect(await ensure({ accessibility: true })).toMatch(/^permission_denied: UI Automation cannot reach/);
    expect(await permissions.permissionStatus()).toMatchObject({
      screen: 'unknown',
      detail: 'helper crashed',
    });
    isBuilt = false;
    expect(await ensure({ accessibility: true })).toMatch(/not built, so Dolva cannot read or press/);
    expect(await ensure({ screen: true })).toBe('ok');
    expect(requests()).toEqual([]);
  });

  it('tells the settings how things stand', async () => {
    const statusFor = async (answer: Partial<typeof GOOD>) => {
      probe = { ...GOOD, ...answer };
      const { screen, detail } = await permissions.permissionStatus();
      return [screen, detail];
    };
    expect(await statusFor({})).toEqual(['granted', null]);
    expect(await statusFor({ capture: 'blank' })).toEqual(['denied', 'capture blank']);
    expect(await statusFor({ capture: 'failed', captureError: 'no desktop' })).toEqual([
      'denied',
      'no desktop',
    ]);
    isBuilt = false;
    expect(await permissions.permissionStatus()).toMatchObject({
      platform: 'win32',
      accessibility: false,
      screen: 'unknown',
      helper: false,
      uia: false,
      detail: 'dolva-ax.exe is not built',
    });
  });
});

it('other platforms require no permissions', async () => {
  permissions = createPermissions({
    platform: 'linux',
    runProcess: () => Promise.reject(new Error('Nothing to run.')),
    helper: { helperExecutable: () => null, helperProbe: vi.fn(), processIntegrity: vi.fn() },
    openAddress: shell.system.openAddress,
  });
  expect(await ensure({ accessibility: true, screen: true, elevation: { pid: 7, app: 'Plan' } })).toBe('ok');
  expect(await permissions.permissionStatus()).toMatchObject({ accessibility: true, screen: 'n/a' });
  expect(await permissions.promptAccessibility()).toBe(true);
  await permissions.openPermissionSettings('screen');
  expect(shell.openedAddresses).toEqual([]);
});
