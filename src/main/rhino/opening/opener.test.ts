import { writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test, vi } from 'vitest';
import { temporaryFolder } from '../../agent/testing/temporaryFolder';
import type { RhinoBridge } from '../bridge';
import { testFacts } from '../testing/facts';
import { createRhinoOpener } from './opener';

const PROGRAM = '/programs/Rhino 8';

function begin(platform: NodeJS.Platform = 'win32') {
  const path = join(temporaryFolder(), 'House.3dm');
  writeFileSync(path, '');
  const has = { rhino: true, plugin: true, document: false };
  const start = vi.fn(async (): Promise<string | null> => null);
  const runProcess = vi.fn(async () => ({
    stdout: '',
    stderr: '',
    exit_code: 0,
    timed_out: false,
    pid: 1,
  }));
  const documents = { find: async () => ({ status: has.document ? 'open' : 'closed' }) };
  // The cast is safe, because the opener uses only these members.
  const bridge = { documents } as unknown as Pick<RhinoBridge, 'documents'>;
  const plugin = {
    findRhino: async () => (has.rhino ? PROGRAM : null),
    isRhinoPluginInstalled: async () => has.plugin,
  };
  const facts = testFacts({ platform, runProcess });
  const opener = createRhinoOpener(facts, { bridge, plugin }, start);
  const open = (force = false, file = path) => opener.openInRhino(file, { force });
  return { path, has, start, runProcess, opener, open };
}

test('Rhino is started once for a file, unless the user insists', async () => {
  const { path, has, start, open } = begin();
  expect([await open(), await open()]).toEqual([{ status: 'opening' }, { status: 'opening' }]);
  expect(start).toHaveBeenCalledExactlyOnceWith(PROGRAM, [path]);
  has.plugin = false;
  expect([await open(), await open(true)]).toEqual([{ status: 'no_addon' }, { status: 'opening' }]);
  expect(start).toHaveBeenCalledTimes(2);
  has.document = true;
  expect(await open()).toEqual({ status: 'held' });
  // After the document was closed, it may be opened again.
  Object.assign(has, { document: false, plugin: true });
  await open();
  expect(start).toHaveBeenCalledTimes(3);
});

test('reports why a file cannot be opened, and a failed start can be repeated at once', async () => {
  const { has, start, open } = begin();
  start.mockResolvedValueOnce('spawn ENOENT');
  expect(await open()).toEqual({ status: 'failed', message: 'Could not start Rhino: spawn ENOENT' });
  expect(await open()).toEqual({ status: 'opening' });
  const message = 'This file is not on this computer.';
  expect(await open(true, '/none.3dm')).toEqual({ status: 'failed', message });
  has.rhino = false;
  expect(await open(true)).toEqual({ status: 'no_rhino' });
});

test('on a Mac, the system opens the file and brings Rhino to the front', async () => {
  const { path, runProcess, open, opener } = begin('darwin');
  runProcess.mockResolvedValueOnce({ ...(await runProcess()), exit_code: 1, stderr: ' No application\n' });
  runProcess.mockClear();
  expect(await open()).toEqual({ status: 'failed', message: 'Could not start Rhino: No application' });
  await opener.bringRhinoToFront();
  expect(runProcess.mock.calls).toMatchObject([
    [{ file: '/usr/bin/open', args: ['-g', '-a', PROGRAM, path] }],
    [{ args: ['-a', PROGRAM] }],
  ]);
});
