import { expect, test, vi } from 'vitest';
import { Owner } from '../../shared/lifecycle';
import { ScriptedShell } from '../../shell/scripted/ScriptedShell';
import { openPage } from '../handlers/testing/openPage';
import { createDesktop } from './desktop';

test('a page can request only known permissions', async () => {
  const shell = new ScriptedShell();
  const owner = new Owner('desktop test');
  const answer = { stdout: 'true\n', stderr: '', exit_code: 0, timed_out: false, pid: 1 };
  const runProcess = vi.fn(async (_program: { readonly stdin?: string }) => answer);
  const desktop = createDesktop({
    platform: 'darwin',
    shell,
    owner,
    runProcess,
    anyGateOpen: () => false,
    mainWindows: () => [],
  });
  const page = openPage({ desktop }, shell);
  await page.request('dolva:perm:prompt', 'camera');
  expect(runProcess).not.toHaveBeenCalled();
  await page.request('dolva:perm:prompt', 'screen');
  expect(runProcess.mock.calls.map(([{ stdin }]) => stdin).join()).toContain('CGRequestScreenCaptureAccess');
  owner.end();
});
