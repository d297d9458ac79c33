import { existsSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { dirname, join } from 'node:path';
import { expect, test } from 'vitest';
import type { ModelPatch } from '../../../shared/cad/live';
import { ScriptedPage, ScriptedShell } from '../../../shell/scripted/ScriptedShell';
import type { ChangeSet } from '../../../simulators/rhino/Document';
import { temporaryFolder } from '../../agent/testing/temporaryFolder';
import { answerAsRevit as answerAsBridge } from '../../revit/testing/answerAsRevit';
import { rhinoCatalogOf } from '../answers/document';
import { createRhinoBridge, type RhinoBridge, type RhinoHolder } from '../bridge';
import { openRhino } from '../simulated/openRhino';
import { testFacts } from '../testing/facts';
import { readLivePackage } from './livePackage';
import { createRhinoModels } from './models';

const EXPORT = 'snapshot/3d';

async function begin() {
  const open = await openRhino();
  const { rhino, models, path } = open;
  const messages: string[] = [];
  const shell = new ScriptedShell();
  const prepare = (force = false, signal = new AbortController().signal) =>
    models.prepareRhino3D(path, (message) => messages.push(message), signal, force);
  /** Makes a change in Rhino and reports it as the live link does. */
  const act = (action: string, fields: object) => {
    rhino.act(action, { ...fields });
    const { added, modified, deleted } = rhino.document.sets.at(-1) as ChangeSet;
    models.noteRhino3DChanges(path, [...added, ...modified], deleted);
  };
  const openPage = () => {
    const page = new ScriptedPage(1, shell);
    models.noteRhino3DViewer(path, page);
    return page;
  };
  const patch = (page: ScriptedPage) => models.patchRhino3D(path, page);
  return { ...open, messages, prepare, act, openPage, patch };
}

const patchesIn = (result: object) => (result as { readonly patches?: readonly ModelPatch[] }).patches ?? [];

test('the model is exported once, and updated with all later changes', async () => {
  const { rhino, prepare, sent, messages } = await begin();
  const made = await prepare();
  expect(made).toMatchObject({ status: 'ready', source: 'converted', app: 'rhino', patches: [] });
  expect(messages[0]).toBe('Reading the model from Rhino…');
  expect(messages[1]).toMatch(/^Reading the model from Rhino… \d+ \/ \d+ objects$/);
  const asked = sent(EXPORT).length;
  expect(await prepare()).toEqual({ ...made, source: 'cache' });
  expect(sent(EXPORT)).toHaveLength(asked);

  // No page followed these changes.
  rhino.act('move', { ids: ['C-01'], by: [1, 0] });
  rhino.act('delete', { ids: ['C-02'] });
  const column = rhino.idOf('C-01');
  const now = await prepare();
  expect(now).toMatchObject({ source: 'cache', patches: [{ seq: 1, ids: [column] }] });
  expect(patchesIn(now)[0]?.removed).toHaveLength(1);
  expect(await prepare()).toEqual(now);

  rhino.act('layer', { name: 'Structure', color: [1, 2, 3] });
  expect(await prepare()).toMatchObject({ source: 'converted', patches: [] });
  expect(await prepare(true)).toMatchObject({ source: 'converted' });
  expect(existsSync(patchesIn(now)[0]?.path ?? '')).toBe(false);

  rhino.act('save');
  const { path } = rhino.document;
  rhino.act('close');
  await rhino.act('open', { path });
  expect(await prepare()).toMatchObject({ source: 'converted' });
});

test('a model is exported again around its middle if an object at the world’s origin has moved it', async () => {
  const { rhino, models, sent } = await openRhino(
    {},
    { placement: { x: 400_123, y: 5_300_457, angle: 0.6 } },
  );
  const prepare = async () => {
    const before = sent(EXPORT).length;
    const { signal } = new AbortController();
    const { path } = await models.prepareRhino3D(rhino.document.path, () => {}, signal, true);
    const glb = readFileSync(path);
    const { scenes } = JSON.parse(glb.toString('utf8', 20, 20 + glb.readUInt32LE(12)));
    return { origin: scenes[0].extras.origin as readonly number[], requests: sent(EXPORT).length - before };
  };
  rhino.act('move', { ids: ['C-01'], by: [-400_123, -5_300_457] });
  const first = await prepare();
  const distances = [400_123_000, 5_300_457_000].map((value, axis) =>
    Math.abs(value - (first.origin[axis] ?? 0)),
  );
  expect(Math.max(...distances)).toBeLessThan(20_000);
  // The middle of the house is now another one, but the origin still suits.
  rhino.act('move', { ids: ['C-01'], by: [400_123, 5_300_457] });
  expect(await prepare()).toEqual({ origin: first.origin, requests: first.requests / 2 });
});

test('a model is exported again once if objects are far from its origin after a change', async () => {
  const { rhino, prepare, act, openPage, patch } = await begin();
  await prepare();
  const page = openPage();
  const column = rhino.idOf('C-01');
  const all = [...rhino.document.state.objects.keys()];
  const far = { status: 'rebuild', reason: 'Objects are too far from the origin of the model.' };
  act('move', { ids: all, by: [400_123, 5_300_457] });
  expect(await patch(page)).toEqual(far);
  await prepare(true);
  act('move', { ids: [column], by: [1, 0] });
  expect(await patch(page)).toMatchObject({ status: 'ready', ids: [column] });

  act('move', { ids: [column], by: [-400_123, -5_300_457] });
  expect(await patch(page)).toEqual(far);
  await prepare(true);
  act('move', { ids: [column], by: [1, 0] });
  expect(await patch(page)).toMatchObject({ status: 'ready', ids: [column] });
});

test('each page gets every change, whichever page asks first', async () => {
  const { rhino, prepare, act, openPage, patch, sent } = await begin();
  await prepare();
  const first = openPage();
  const second = openPage();
  expect(await patch(first)).toEqual({ status: 'none' });
  const moved = rhino.idOf('C-01');
  const gone = rhino.idOf('C-02');

  act('move', { ids: [moved], by: [1, 0] });
  const firstPatch = await patch(first);
  expect(firstPatch).toMatchObject({
    status: 'ready',
    seq: 1,
    ids: [moved],
    revision: rhino.document.revision,
  });
  const asked = sent(EXPORT).length;
  expect(await patch(second)).toEqual(firstPatch);
  expect(sent(EXPORT)).toHaveLength(asked);

  act('delete', { ids: [gone] });
  expect(await patch(first)).toMatchObject({ seq: 2, removed: [gone] });
  act('move', { ids: [moved], by: [1, 0] });
  // This page has missed a patch, so it gets both changes at once.
  expect(await patch(second)).toMatchObject({ seq: 3, ids: [moved], removed: [gone] });
  expect(await patch(first)).toMatchObject({ seq: 3 });
  expect([await patch(first), await patch(second)]).toEqual([{ status: 'none' }, { status: 'none' }]);
  expect(patchesIn(await prepare())).toMatchObject([{ seq: 1 }, { seq: 2 }, { seq: 3 }]);
});

test('changes during an export arrive as a patch', async () => {
  const { rhino, prepare, act, openPage, patch } = await begin();
  const page = openPage();
  rhino.act('delay', { command: EXPORT, ms: 200, times: 1 });
  const preparing = prepare();
  await expect.poll(() => rhino.requests.some(({ command }) => command === EXPORT)).toBe(true);
  act('move', { ids: ['C-01'], by: [1, 0] });
  await preparing;
  expect(await patch(page)).toMatchObject({ status: 'ready', ids: [rhino.idOf('C-01')] });
});

test('the model is exported again if patches don’t suffice, and later changes are patched', async () => {
  const { rhino, models, path, prepare, act, openPage, patch } = await begin();
  const page = openPage();
  act('move', { ids: ['C-01'], by: [1, 0] });
  expect(await patch(page)).toEqual({ status: 'rebuild', reason: 'The document was reopened.' });
  const { path: glb } = await prepare();
  expect(await patch(page)).toEqual({ status: 'none' });

  const many = (count: number) => Array.from({ length: count }, (_, index) => String(index));
  models.noteRhino3DChanges(path, many(3001), []);
  const tooMany = { status: 'rebuild', reason: 'Too many changes for a patch.' };
  expect(await patch(page)).toEqual(tooMany);
  await prepare(true);
  expect(await patch(page)).toEqual({ status: 'none' });

  const meta = join(dirname(glb), 'model.meta.json');
  const last = JSON.parse(readFileSync(meta, 'utf8'));
  const none = { path: '', ids: [], empty: [], removed: ['1'], revision: null };
  const patches = Array.from({ length: 40 }, (_, index) => ({ ...none, seq: index + 1 }));
  writeFileSync(meta, JSON.stringify({ ...last, patches }));
  act('move', { ids: ['C-01'], by: [1, 0] });
  expect(await patch(page)).toEqual(tooMany);
  expect(await prepare()).toMatchObject({ source: 'converted', patches: [] });
  act('move', { ids: ['C-01'], by: [1, 0] });
  expect(await patch(page)).toMatchObject({ seq: 1, ids: [rhino.idOf('C-01')] });
});

test('changes of a failed patch are in the next one, and wait while Rhino is closed', async () => {
  const { rhino, prepare, act, openPage, patch } = await begin();
  await prepare();
  const page = openPage();
  act('move', { ids: ['C-01'], by: [1, 0] });
  rhino.act('cut', { command: EXPORT });
  expect(await patch(page)).toMatchObject({ status: 'failed' });
  const { documents } = rhino.rhino;
  rhino.rhino.documents = [];
  expect(await patch(page)).toEqual({ status: 'offline', message: 'The document is not open in Rhino.' });
  rhino.rhino.documents = documents;
  expect(await patch(page)).toMatchObject({ status: 'ready', ids: [rhino.idOf('C-01')] });
});

test('if an export fails, the saved file is shown with the reason', async () => {
  const { rhino, path, prepare } = await begin();
  const exported = await prepare();
  rhino.act('fail', { command: EXPORT, code: 500, message: 'Out of memory' });
  const saved = await prepare(true);
  expect(saved).toMatchObject({
    status: 'ready',
    source: 'converted',
    app: 'rhino',
    warning: expect.stringMatching(/^Showing the saved file, since Rhino gave no 3D model: Out of memory/),
  });
  expect(saved.path).not.toBe(exported.path);
  expect(await prepare()).toMatchObject({ path: exported.path, source: 'converted' });

  rmSync(path);
  rhino.act('fail', { command: EXPORT, code: 500, message: 'Out of memory' });
  expect(await prepare(true)).toEqual({ status: 'failed', app: 'rhino', message: 'Out of memory', path });
});

test('loading a model waits while Rhino shows a dialog, and can be cancelled', async () => {
  const { rhino, models, path, prepare, messages } = await begin();
  rhino.act('dialog', { title: 'Options' });
  const reading = models.readRhinoPackageToView(path, (message) => messages.push(message));
  const preparing = prepare();
  const cancelled = new AbortController();
  await expect.poll(() => messages).toContain('Waiting for Rhino… Rhino is showing a dialog.');
  rhino.act('dialog', { title: null });
  expect(await preparing).toMatchObject({ status: 'ready', source: 'converted' });
  expect(await reading).toMatchObject({ status: 'ready', package: { tier: 'live' } });

  rhino.act('dialog', { title: 'Options' });
  const waiting = prepare(true, cancelled.signal);
  cancelled.abort();
  expect(await waiting).toMatchObject({ status: 'failed', message: 'Cancelled.' });
});

test('without Rhino, the saved file is read once for its panels and its 3D model', async () => {
  const { rhino, home, path, models, prepare, messages } = await begin();
  rhino.act('plugin', { protocol: 2 });
  const read = await models.readRhinoPackageToView(path, (message) => messages.push(message));
  expect(read).toMatchObject({
    status: 'ready',
    package: { tier: 'file', revision: null, catalog: { title: 'House.3dm' } },
  });
  expect(messages[0]).toBe('Reading the Rhino file…');
  messages.length = 0;
  const shown = await prepare();
  expect([shown.source, shown.app]).toEqual(['cache', 'rhino']);
  expect(await models.readRhinoPackageToView(path, (message) => messages.push(message))).toEqual(read);
  expect(messages).toEqual([]);
  expect(shown.path).toMatch(/model\.v2\.glb$/);
  expect(await models.readRhinoPackage(home)).toEqual({
    status: 'failed',
    message: 'The file is not on this machine.',
  });
  const broken = join(home, 'Broken.3dm');
  writeFileSync(broken, 'House');
  const message = 'Could not read this Rhino file: not a readable Rhino file';
  expect(await models.readRhinoPackage(broken)).toEqual({ status: 'failed', message });
  const signal = new AbortController().signal;
  expect(await models.prepareRhino3D(broken, () => {}, signal, false)).toEqual({
    status: 'failed',
    app: 'rhino',
    message,
    path: broken,
  });
});

test.each([
  [0, 0, undefined],
  [
    1,
    0,
    '1 object has no render mesh in this file, so only its edges show. Open it in Rhino to see them shaded.',
  ],
  [
    2,
    1,
    '2 objects have no render mesh in this file, so only their edges show. Open it in Rhino to see them shaded. 1 object is a text, hatch, point cloud or light, which only Rhino can draw.',
  ],
])(
  'a warning reports %i objects of which only edges show, and %i that are not drawn',
  async (unmeshed, undrawn, warning) => {
    const home = temporaryFolder();
    const path = join(home, 'House.3dm');
    writeFileSync(path, '');
    const document = { tier: 'file', revision: null, catalog: rhinoCatalogOf({}), objects: [] } as const;
    const prepare = async () => {
      const { prepareRhino3D } = createRhinoModels(
        testFacts({ home }),
        createRhinoBridge(testFacts({ home })),
        async (_path, glb) => {
          writeFileSync(glb ?? '', '');
          return { package: document, meshed: 0, unmeshed, undrawn, nodes: 0 };
        },
      );
      const result = await prepareRhino3D(path, () => {}, new AbortController().signal, false);
      return [result.source, result.warning];
    };
    expect(await prepare()).toEqual(['converted', warning]);
    // The warning is also stored for the next start of the app.
    expect(await prepare()).toEqual(['cache', warning]);
  },
);

/** Returns an `inRhino` for which every document is open on the given port. */
const inRhinoAt =
  (port: number): RhinoBridge['inRhino'] =>
  (_path, task) =>
    // The cast is safe, because the reader uses only the port.
    task({ port } as RhinoHolder);

test('a document is read again if objects are deleted while its pages are read', async () => {
  const ids = Array.from({ length: 4500 }, (_, index) => String(index));
  const { port, asked } = await answerAsBridge(({ address, body }) => {
    if (!address.includes('objects')) return { body: {} };
    const { offset, limit } = Object(body) as { readonly offset: number; readonly limit: number };
    const objects = ids.slice(offset, offset + limit).map((id) => ({ id }));
    const total = ids.length;
    if (asked.length === 2) ids.shift();
    return { body: { objects, total } };
  });
  const { objects } = await readLivePackage({ inRhino: inRhinoAt(port) }, '/house.3dm');
  expect(objects.map(({ id }) => id)).toEqual(ids);
});
