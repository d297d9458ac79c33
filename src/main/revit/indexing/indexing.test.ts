import { join } from 'node:path';
import { expect, test, vi } from 'vitest';
import { courseLength } from '../../../simulators/geometry/curves';
import { onTestEnd } from '../../cad/testing/onTestEnd';
import { buildModelIndex } from '../../modelIndex/buildModelIndex';
import type { IndexConnectOptions, IndexConnectResult } from '../../modelIndex/session';
import { syncModelIndex } from '../../modelIndex/syncModelIndex';
import { storeInProcess } from '../../modelIndex/testing/storeInProcess';
import type { RevitOpener } from '../opening/opener';
import { openRevit } from '../simulated/openRevit';
import { createRevitIndexAdapter } from './indexAdapter';

async function begin() {
  const open = await openRevit({ platform: 'win32', isPluginEnabled: () => true });
  const opener = { startRevit: vi.fn<RevitOpener['startRevit']>(async () => 'Revit is not installed.') };
  const adapter = createRevitIndexAdapter({ ...open, opener });
  const messages: string[] = [];
  const connect = (may: Partial<IndexConnectOptions> = {}, path = open.path) =>
    adapter.connect(path, {
      allowLaunch: false,
      allowBackground: false,
      report: (stage) => messages.push(stage),
      ...may,
    });
  return { ...open, opener, adapter, connect, messages };
}

function sessionOf(result: IndexConnectResult) {
  if (!result.ok) throw new Error(result.error);
  return result.session;
}

test('indexes a model that is open in Revit, and follows its changes', async () => {
  const { revit, home, connect, sent } = await begin();
  const session = sessionOf(await connect());
  const store = storeInProcess();
  onTestEnd(() => store.stop());
  const index = join(home, 'House.sqlite');
  await buildModelIndex(store, index, session, () => {}, new AbortController().signal);
  const rows = async (sql: string) => (await store.query(index, { sql })).rows;
  const door = revit.idOf('D-02');
  const ofDoor = `SELECT native_id FROM entities WHERE native_id = '${door}'`;
  expect(await rows(ofDoor)).toEqual([[String(door)]]);
  revit.act('delete', { ids: ['D-02'] });
  expect(await syncModelIndex(store, index, session)).toMatchObject({ reconciled: false });
  expect(await rows(ofDoor)).toEqual([]);

  const { batches } = await session.ids(Array.from({ length: 2500 }, (_, place) => String(place)));
  const asked = sent('index/ids').slice(-3);
  expect(asked.map(({ parameters }) => (parameters as { ids: readonly string[] }).ids.length)).toEqual([
    1000, 1000, 500,
  ]);
  expect(batches.length).toBeGreaterThan(1);
  await session.close();
  expect(sent('index/close')).toEqual([]);
});

test('counts doors by type, and measures walls by material and story', async () => {
  const { revit, home, connect } = await begin();
  const store = storeInProcess();
  onTestEnd(() => store.stop());
  const index = join(home, 'House.sqlite');
  const session = sessionOf(await connect());
  await buildModelIndex(store, index, session, () => {}, new AbortController().signal);
  const rows = async (sql: string) => (await store.query(index, { sql })).rows;
  const { elements } = revit.revit.document;
  const doors: Record<string, number> = {};
  const brick: Record<string, number> = {};
  for (const element of elements.values()) {
    const { category, shape, type, level } = element;
    if (category === 'OST_Doors') doors[String(type)] = (doors[String(type)] ?? 0) + 1;
    const isBrick = revit.revit.document.typeOf(element)?.name.includes('Brick');
    if (shape.kind !== 'wall' || !isBrick) continue;
    const name = elements.get(level ?? 0)?.name ?? '';
    brick[name] = (brick[name] ?? 0) + courseLength(shape) * shape.height;
  }
  // Joined as `schemaText` advises: a type whose id also belongs to another entity would count twice.
  const byType = await rows(`SELECT e.type_ref, count(*) FROM entities e
    LEFT JOIN entities t ON t.native_id = e.type_ref
    WHERE e.category = 'OST_Doors' AND e.kind = 'element' GROUP BY e.type_ref`);
  expect(Object.fromEntries(byType)).toEqual(doors);
  const byStory = await rows(`SELECT l.name, sum(x.area) FROM entities e JOIN materials x USING (eid)
    JOIN entities l ON l.native_id = e.level_ref JOIN entities m ON m.native_id = x.material_ref
    WHERE e.category = 'OST_Walls' AND m.name = 'Brick' GROUP BY l.name`);
  expect(byStory).toEqual(Object.entries(brick).map(([name, area]) => [name, expect.closeTo(area, 6)]));
});

test('a closed model is opened in the background if that is allowed, and closed again', async () => {
  const { revit, path, connect, messages, sent } = await begin();
  revit.act('close');
  expect(await connect()).toEqual({ ok: false, error: 'The model is not open in Revit.', waiting: true });
  const session = sessionOf(await connect({ allowBackground: true }));
  expect(messages).toEqual(['Opening the model in Revit (in the background)']);
  expect([session.background, await session.busy()]).toEqual([true, false]);
  expect(await session.info()).toMatchObject({ document: { path } });
  const { serial } = await session.revision();
  await session.close();
  expect(sent('index/close')).toMatchObject([{ parameters: { serial: Number(serial) } }]);
  await expect(session.revision()).rejects.toThrow();
  revit.act('fail', { command: 'index/open', code: 500, message: 'It is damaged' });
  expect(await connect({ allowBackground: true })).toEqual({
    ok: false,
    error: 'Revit could not open the model in the background: It is damaged',
    waiting: false,
  });
});

test('reports what it is waiting for', async () => {
  const { revit, home, opener, connect, messages } = await begin();
  revit.act('dialog', { title: 'Save Project' });
  const waiting = (error: string) => ({ ok: false, error, waiting: true });
  expect(await connect()).toEqual({
    ...waiting('Revit is waiting in a dialog: Save Project'),
    isBusy: true,
  });
  const closed = join(home, 'Barn.rvt');
  expect(await connect({ allowBackground: true }, closed)).toEqual(waiting('Revit is not running.'));
  expect(await connect({ allowLaunch: true }, closed)).toEqual({
    ...waiting('Revit is not installed.'),
    hasFailed: true,
  });
  expect([messages, opener.startRevit.mock.calls]).toEqual([['Starting Revit'], [[closed, false]]]);
  opener.startRevit.mockResolvedValue(null);
  const stopped = { allowLaunch: true, signal: AbortSignal.abort() };
  expect(await connect(stopped, closed)).toEqual(waiting('cancelled'));
});

test.each([
  ['/House.RVT', true],
  ['/House.0012.rvt', false],
  ['/House.12.rvt', true],
  ['/House.rfa', false],
])('%s is a model: %s', async (path, isModel) => {
  // The adapter needs no parts to check a file name.
  const { accepts } = createRevitIndexAdapter({} as Parameters<typeof createRevitIndexAdapter>[0]);
  expect(accepts(path)).toBe(isModel);
});
