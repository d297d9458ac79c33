import { truncateSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { pathToFileURL } from 'node:url';
import loadLibrary from 'rhino3dm';
import { beforeAll, expect, test, vi } from 'vitest';
import { temporaryFolder } from '../../agent/testing/temporaryFolder';
import { buildWorker } from '../../workers/testing/buildWorker';
import { runRhinoWorker } from './runRhinoWorker';

let program: URL;
beforeAll(async () => {
  program = await buildWorker(new URL('./rhinoWorker.ts', import.meta.url));
});

test('a file is read in a separate process, which reports its progress and can be cancelled', async () => {
  const path = join(temporaryFolder(), 'a.3dm');
  const rhino = await loadLibrary();
  writeFileSync(path, new rhino.File3dm().toByteArray());
  const progress = vi.fn();
  const { package: read } = await runRhinoWorker(path, null, progress, undefined, program);
  expect(read).toMatchObject({ tier: 'file', catalog: { units: 'Millimeters' }, objects: [] });
  expect(progress).toHaveBeenCalledWith('Units: Millimeters');

  const controller = new AbortController();
  const cancelled = runRhinoWorker(path, null, () => controller.abort(), controller.signal, program);
  await expect(cancelled).rejects.toThrow('Cancelled');
});

const ANSWERS = "process.on('message', ({ id }) => process.send({ id, ok: false, error: 'Aborted(OOM)' }));";

test.each([
  ['it runs out of memory', ANSWERS, 150, /^the file is 150 MB, more than the built-in reader can hold/],
  ['its process ends', 'process.exit(1);', 150, /^the file is 150 MB/],
  ['it crashes with a small file', ANSWERS, 99, /^Aborted\(OOM\)$/],
])('the reader fails: %s', async (_case, content, megabytes, message) => {
  const folder = temporaryFolder();
  const path = join(folder, 'a.3dm');
  const failing = join(folder, 'reader.mjs');
  writeFileSync(path, '');
  truncateSync(path, megabytes * 1_048_576);
  writeFileSync(failing, content);
  const read = runRhinoWorker(path, null, () => {}, undefined, pathToFileURL(failing));
  await expect(read).rejects.toThrow(message);
});

test('reports a file that is not a Rhino file', async () => {
  const path = join(temporaryFolder(), 'a.3dm');
  writeFileSync(path, 'House');
  const read = runRhinoWorker(path, null, () => {}, undefined, program);
  await expect(read).rejects.toThrow(/^not a readable Rhino file$/);
});
