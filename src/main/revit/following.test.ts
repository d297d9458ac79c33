import { expect, test } from 'vitest';
import type { RevitEvent, RevitPatch } from '../../shared/cad/revit/link';
import { ScriptedPage, ScriptedShell } from '../../shell/scripted/ScriptedShell';
import { onTestEnd } from '../cad/testing/onTestEnd';
import { createRevitEditing } from './edits/edits';
import { createRevitLive } from './live/live';
import { createRevitModels } from './models/models';
import { createRevitPlans } from './plan/plans';
import { openRevit } from './simulated/openRevit';

test('a plan, its levels and its 3D model follow all changes in Revit', async () => {
  const { revit, path, facts, bridge, journals, pages, opener } = await openRevit();
  const known = { bridge, pages, opener };
  const plans = createRevitPlans(facts, known);
  const models = createRevitModels(facts, { ...known, plans });
  const live = createRevitLive(facts, { ...known, journals, plans, models });
  const edits = createRevitEditing({ bridge, journals, live });
  onTestEnd(live.stopAllRevitLiveLinks);
  const [page, other] = [1, 2].map((id) => new ScriptedPage(id, new ScriptedShell()));
  if (!page || !other) throw new Error('two pages were made');
  const pushed = <Kind>(to: ScriptedPage, channel: string) =>
    to.pushed.flatMap(([key, record]) => (key === channel ? [record as Kind] : []));
  const patches = (to = page) =>
    pushed<RevitPatch>(to, 'MODELS_REVIT_PATCH').filter(({ progress }) => !progress);

  expect(await plans.prepareRevitPlan(path, () => {}, {})).toMatchObject({ status: 'ready' });
  await live.watchRevitDocument(path, page);
  await live.watchRevitDocument(path, other);
  const shown = await models.prepareRevit3D(path, () => {}, new AbortController().signal, false);
  expect(shown).toMatchObject({ status: 'ready' });

  const wall = revit.idOf('IW-02');
  const move = { op: 'revit.update', element_ids: [wall], changes: { move: { by: [0.5, 0, 0] } } };
  const batch = { key: 'move', operations: [move], expected: live.revitLiveState(path) };
  expect(await edits.revitEditCall(path, 'ops', batch, [wall], 'revit.update')).toMatchObject({
    status: 'ok',
  });
  await expect
    .poll(() => patches(other))
    .toMatchObject([{ revision: revit.document.revision, pending3d: true }]);
  expect(patches()[0]?.elements.map(({ guid }) => guid)).toContain(String(wall));
  const drawn = await models.patchRevit3D(path, page);
  expect(drawn).toMatchObject({ status: 'ready', ids: expect.arrayContaining([String(wall)]) });
  expect(await models.patchRevit3D(path, other)).toEqual(drawn);

  const [level] = revit.document.levels();
  revit.act('rename', { ids: [level?.id], to: 'Street' });
  await expect.poll(() => patches()[1]?.stories?.map(({ name }) => name)).toContain('Street');

  const undo = { key: 'undo', steps: 1, expected: live.revitLiveState(path) };
  expect(await edits.revitEditCall(path, 'undo', undo, [], 'revit.undo')).toMatchObject({ status: 'ok' });
  await expect.poll(() => patches()[2]?.stories?.map(({ name }) => name)).toContain(level?.name);
  expect(pushed<RevitEvent>(page, 'MODELS_REVIT_EVENT').map(({ kind, source }) => [kind, source])).toEqual([
    ['change', 'editor'],
    ['change', 'revit'],
    ['undo', 'editor'],
  ]);
});
