import { join } from 'node:path';
import { afterEach, expect, test } from 'vitest';
import { saveDocumentFile } from '../src/simulators/rhino/documentFile';
import { seedState } from '../src/simulators/rhino/seed';
import { type RhinoSimulator, startRhinoSimulator } from '../src/simulators/rhino/startRhinoSimulator';
import { App } from './driver/App';

let app: App | undefined;
let rhino: RhinoSimulator | undefined;
afterEach(async () => {
  await app?.end();
  await rhino?.stop();
});

test('a Rhino document is read from its file, and from Rhino once that has it open', async () => {
  app = await App.start();
  const { home } = app.machine;
  const { page } = app.person;
  const path = join(home, 'House.3dm');
  await saveDocumentFile(path, seedState());

  const open = () =>
    page.evaluate(async (document) => {
      const read = await dolva.rhino.read(document);
      const model = await dolva.models.prepare(document);
      const { state, message } = await dolva.models.watchRhino(document);
      return {
        tier: read.status === 'ready' ? read.package.tier : read.message,
        ...{ status: model.status, path: model.path, state, message },
      };
    }, path);
  expect(await open()).toMatchObject({
    ...{ tier: 'file', status: 'ready', path: expect.stringMatching(/model\.v2\.glb$/), state: 'offline' },
  });

  rhino = await startRhinoSimulator({ project: path, home });
  expect(await open()).toMatchObject({
    ...{ tier: 'live', status: 'ready', path: expect.stringMatching(/model\.glb$/), state: 'live' },
  });
  const column = rhino.idOf('C-01');
  const patch = await page.evaluate(
    async (document, id) => {
      const changed = new Promise((resolve) => dolva.models.onRhinoPatch(resolve));
      const operations = [{ op: 'rh.delete', ids: [id] }] as const;
      await dolva.rhino.ops(document, { key: 'a', label: 'Delete', operations });
      await changed;
      return dolva.models.patchRhino3D(document);
    },
    path,
    column,
  );
  expect(patch).toMatchObject({ status: 'ready', removed: [column] });
});
