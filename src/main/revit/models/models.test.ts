import { readFileSync, rmSync, statSync, utimesSync, writeFileSync } from 'node:fs';
import { dirname, join } from 'node:path';
import { expect, test } from 'vitest';
import type { ModelPatch } from '../../../shared/cad/live';
import { ScriptedPage, ScriptedShell } from '../../../shell/scripted/ScriptedShell';
import type { ChangeSet } from '../../../simulators/revit/Document';
import { revitCacheFile } from '../cache';
import { openRevit } from '../simulated/openRevit';
import { answerAsRevit, inRevitAt } from '../testing/answerAsRevit';
import { createRevitModels } from './models';

const EXPORT = 'snapshot/3d';

async function begin() {
  const open = await openRevit();
  const { revit, facts, bridge, opener, path } = open;
  const plans = { currentRevitRevision: async () => revit.revit.front?.revision ?? null };
  const models = createRevitModels(facts, { bridge, opener, plans });
  const shell = new ScriptedShell();
  const messages: string[] = [];
  const prepare = (force = false, signal = new AbortController().signal) =>
    models.prepareRevit3D(path, (message) => messages.push(message), signal, force);
  /** Makes a change in Revit and reports it as the live link does. */
  const act = (action: string, fields: Parameters<typeof revit.act>[1]) => {
    const { added, modified, deleted } = revit.act(action, fields) as ChangeSet;
    models.noteRevit3DChanges(path, [...added, ...modified], deleted);
  };
  const openPage = () => {
    const page = new ScriptedPage(1, shell);
    models.noteRevit3DViewer(path, page);
    return page;
  };
  const patch = (page: ScriptedPage) => models.patchRevit3D(path, page);
  return { ...open, models, prepare, act, openPage, patch, messages };
}

const patchesIn = (result: object) => (result as { readonly patches?: readonly ModelPatch[] }).patches ?? [];

test('the model is exported once, and later changes are patched even if no page followed them', async () => {
  const { revit, prepare, sent, messages } = await begin();
  const made = await prepare();
  expect(made).toMatchObject({ status: 'ready', source: 'converted', app: 'revit' });
  expect(messages).toContain('Exporting the 3D model from Revit…');
  expect(messages.at(-1)).toBe('Writing the 3D model…');
  expect(await prepare()).toEqual({ ...made, source: 'cache' });
  revit.act('move', { ids: ['F-01'], by: [1, 0] });
  const patches = [{ ids: [String(revit.idOf('F-01'))] }];
  expect(await prepare()).toMatchObject({ source: 'cache', patches });
  expect(await prepare(true)).toMatchObject({ source: 'converted' });
  expect(sent(EXPORT)).toHaveLength(3);
});

test('each page gets every change, whichever page asks first', async () => {
  const { revit, prepare, act, openPage, patch, sent } = await begin();
  await prepare();
  const first = openPage();
  const second = openPage();
  expect(await patch(first)).toEqual({ status: 'none' });
  const door = String(revit.idOf('D-02'));
  const chair = String(revit.idOf('F-01'));

  act('move', { ids: ['F-01'], by: [1, 0] });
  const moved = await patch(first);
  expect(moved).toMatchObject({ status: 'ready', seq: 1, ids: [chair], revision: revit.document.revision });
  const asked = sent(EXPORT).length;
  expect(await patch(second)).toEqual(moved);
  expect(sent(EXPORT)).toHaveLength(asked);
  expect(await patch(first)).toEqual({ status: 'none' });

  act('delete', { ids: ['D-02'] });
  expect(await patch(first)).toMatchObject({ seq: 2, removed: [door] });
  act('move', { ids: ['F-01'], by: [1, 0] });
  // This page has missed a patch, so it gets both changes at once.
  expect(await patch(second)).toMatchObject({
    seq: 3,
    removed: [door],
    ids: expect.arrayContaining([chair]),
  });
  expect(await patch(first)).toMatchObject({ seq: 3 });
  expect([await patch(first), await patch(second)]).toEqual([{ status: 'none' }, { status: 'none' }]);
  // A page that opens later gets all patches together with the model.
  expect(patchesIn(await prepare())).toMatchObject([{ seq: 1 }, { seq: 2 }, { seq: 3 }]);
});

test('a patch with only deletions requests no geometry', async () => {
  const { revit, models, path, prepare, openPage, patch, sent } = await begin();
  await prepare();
  const page = openPage();
  const asked = sent(EXPORT).length;
  models.noteRevit3DChanges(path, [], [7, 7]);
  const { revision } = revit.document;
  expect(await patch(page)).toMatchObject({ status: 'ready', ids: [], empty: [], removed: ['7'], revision });
  expect(sent(EXPORT)).toHaveLength(asked);
});

test('changes during an export arrive as a patch', async () => {
  const { revit, prepare, act, openPage, patch } = await begin();
  const page = openPage();
  revit.act('delay', { command: EXPORT, ms: 200, times: 1 });
  const preparing = prepare();
  await expect.poll(() => revit.requests.some(({ command }) => command === EXPORT)).toBe(true);
  act('move', { ids: ['F-01'], by: [1, 0] });
  await preparing;
  expect(await patch(page)).toMatchObject({ status: 'ready', ids: [String(revit.idOf('F-01'))] });
});

test('the last export and its patches are shown if Revit can’t export', async () => {
  const { revit, prepare, act, openPage, patch } = await begin();
  const { path: glb } = await prepare();
  act('move', { ids: ['F-01'], by: [1, 0] });
  await patch(openPage());
  const last = { status: 'ready', source: 'cache', patches: [{ seq: 1 }] };
  revit.act('dialog', { title: 'Save Project' });
  expect(await prepare(true)).toMatchObject(last);
  revit.act('dialog', { title: null });
  revit.act('fail', { command: EXPORT, code: 500, message: 'Out of memory' });
  expect(await prepare(true)).toMatchObject({
    ...last,
    warning: 'Showing the last 3D export from Revit; exporting again failed: Out of memory',
  });
  revit.act('close');
  expect(await prepare(true)).toMatchObject({
    ...last,
    warning: 'Showing the last 3D export from Revit. The document is not open.',
  });
  rmSync(glb);
  expect(await prepare()).toMatchObject({ status: 'failed', message: 'The document is not open.' });
});

test('an export without a new file counts as failed, even if an earlier file exists', async () => {
  const { path, facts, bridge, opener, home } = await openRevit();
  const { port } = await answerAsRevit(() => ({ body: { done: true, revision: 'r2' } }));
  const models = createRevitModels(facts, {
    bridge: { ...bridge, inRevit: inRevitAt(port) },
    opener,
    plans: { currentRevitRevision: async () => 'r2' },
  });
  const prepare = () => models.prepareRevit3D(path, () => {}, new AbortController().signal, false);
  const reason = 'Revit finished the export but wrote no model file.';
  expect(await prepare()).toMatchObject({
    status: 'failed',
    message: `${reason} Retry, or check the bridge log under %LOCALAPPDATA%\\Dolva\\revit\\logs.`,
  });
  writeFileSync(revitCacheFile(path, home, 'model.glb'), 'of last week');
  const warning = `Showing the last 3D export from Revit; exporting again failed: ${reason}`;
  expect(await prepare()).toMatchObject({ status: 'ready', source: 'cache', warning });
  expect(await prepare()).toMatchObject({ warning });
});

test('patches of an earlier export are not applied to a newer one', async () => {
  const { prepare, act, openPage, patch } = await begin();
  const { path: glb } = await prepare();
  act('move', { ids: ['F-01'], by: [1, 0] });
  await patch(openPage());
  // Simulates a new export that Revit finished after the app had ended.
  const later = new Date(Date.now() + 60_000);
  utimesSync(glb, later, later);
  expect(await prepare()).toMatchObject({ source: 'converted' });
});

test.each<
  [string, (at: { readonly glb: string; readonly folder: string; readonly patches: string }) => void]
>([
  [
    'too many patches',
    ({ patches }) => {
      const list = JSON.parse(readFileSync(patches, 'utf8'));
      const patch = { path: '/none.glb', ids: [], empty: [], removed: ['1'], revision: null };
      const many = Array.from({ length: 40 }, (_, index) => ({ ...patch, seq: index + 1 }));
      writeFileSync(patches, JSON.stringify({ ...list, patches: many }));
    },
  ],
  [
    'patches grew past 30 % of the model',
    ({ folder, patches, glb }) => {
      const list = JSON.parse(readFileSync(patches, 'utf8'));
      const path = join(folder, 'large.glb');
      writeFileSync(path, Buffer.alloc(statSync(glb).size / 2));
      const patch = { path, ids: ['1'], empty: [], removed: [], revision: null, seq: 1 };
      writeFileSync(patches, JSON.stringify({ ...list, patches: [patch] }));
    },
  ],
])('%s lead to a new export, and later changes to new patches', async (reason, arrange) => {
  const { prepare, act, openPage, patch } = await begin();
  const { path: glb } = await prepare();
  const page = openPage();
  const folder = dirname(glb);
  arrange({ glb, folder, patches: join(folder, 'model.patches.json') });
  act('move', { ids: ['F-01'], by: [1, 0] });
  expect(await patch(page)).toEqual({ status: 'rebuild', reason });
  expect(await prepare()).toMatchObject({ source: 'converted' });
  expect(await patch(page)).toEqual({ status: 'none' });
  act('move', { ids: ['F-01'], by: [1, 0] });
  expect(await patch(page)).toMatchObject({ seq: 1 });
});

test('too many changes, or a bridge without patches, lead to a new export', async () => {
  const { revit, models, path, prepare, act, openPage, patch } = await begin();
  const page = openPage();
  act('move', { ids: ['F-01'], by: [1, 0] });
  expect(await patch(page)).toEqual({ status: 'rebuild', reason: 'no 3D export yet' });
  await prepare();
  revit.act('fail', { command: EXPORT, code: 400, message: 'Unknown field element_ids' });
  expect(await patch(page)).toEqual({
    status: 'rebuild',
    reason: 'the bridge cannot patch the 3D model (Unknown field element_ids)',
  });
  expect(await prepare()).toMatchObject({ source: 'converted' });
  const ids = Array.from({ length: 3001 }, (_, index) => index);
  models.noteRevit3DChanges(path, ids, []);
  expect(await patch(page)).toMatchObject({ status: 'rebuild', reason: 'too many changed elements' });
  expect(await prepare()).toMatchObject({ source: 'converted' });
  expect(await patch(page)).toEqual({ status: 'none' });
});

test('changes of a failed patch are in the next one', async () => {
  const { revit, prepare, act, openPage, patch } = await begin();
  await prepare();
  const page = openPage();
  act('move', { ids: ['F-01'], by: [1, 0] });
  revit.act('cut', { command: EXPORT });
  expect(await patch(page)).toMatchObject({
    status: 'failed',
    message: expect.stringMatching(/^Revit broke off/),
  });
  expect(await patch(page)).toMatchObject({ status: 'ready', ids: [String(revit.idOf('F-01'))] });
  act('move', { ids: ['F-01'], by: [1, 0] });
  revit.act('close');
  expect(await patch(page)).toMatchObject({ status: 'offline' });
});

test('a cancelled export is reported, and sends nothing to Revit', async () => {
  const { prepare, sent, path } = await begin();
  const controller = new AbortController();
  controller.abort();
  expect(await prepare(false, controller.signal)).toMatchObject({
    status: 'failed',
    message: 'Cancelled.',
    path,
  });
  expect(sent(EXPORT)).toEqual([]);
});
