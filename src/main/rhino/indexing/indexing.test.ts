import { join } from 'node:path';
import { expect, test } from 'vitest';
import { onTestEnd } from '../../cad/testing/onTestEnd';
import { buildModelIndex } from '../../modelIndex/buildModelIndex';
import type { IndexConnectResult, IndexSession } from '../../modelIndex/session';
import { syncModelIndex } from '../../modelIndex/syncModelIndex';
import { storeInProcess } from '../../modelIndex/testing/storeInProcess';
import { openRhino } from '../simulated/openRhino';
import { createRhinoIndexAdapter } from './indexAdapter';

const looking = { allowLaunch: false, allowBackground: false, report: () => {} };

async function connected(connecting: Promise<IndexConnectResult>): Promise<IndexSession> {
  const result = await connecting;
  if (!result.ok) throw new Error(result.error);
  return result.session;
}

/** Opens the house in a simulated Rhino, with an empty index. */
async function begin() {
  const open = await openRhino();
  const { home, path, bridge, models } = open;
  const adapter = createRhinoIndexAdapter({ bridge, models });
  const store = storeInProcess();
  onTestEnd(() => store.stop());
  const index = join(home, 'House.sqlite');
  const connect = () => connected(adapter.connect(path, looking));
  const build = (session: IndexSession) =>
    buildModelIndex(store, index, session, () => {}, new AbortController().signal);
  const sync = (session: IndexSession) => syncModelIndex(store, index, session);
  const rows = async (sql: string) => (await store.query(index, { sql })).rows;
  return { ...open, adapter, connect, build, sync, rows };
}

test('indexes a model that is open in Rhino, and follows its changes', async () => {
  const { rhino, connect, build, sync, rows } = await begin();
  const session = await connect();
  await build(session);
  const column = rhino.idOf('C-01');
  const gone = rhino.idOf('C-02');
  const ofColumn = () =>
    rows(`SELECT e.name, e.category, l.name, round(g.minx, 3), round(g.elevation, 3) FROM entities e
      JOIN entities l ON l.native_id = e.workset_ref JOIN geometry g USING (eid)
      WHERE e.native_id = '${column}'`);
  const [[name, category, layer, minx, elevation] = []] = await ofColumn();
  expect([name, category, layer]).toEqual(['C-01', 'Ground Floor::Structure', category]);
  const texts = await rows(`SELECT p.text FROM props p JOIN prop_keys k USING (kid) WHERE k.key = 'Name'`);
  expect(texts.length).toBeGreaterThan(0);
  expect(await rows(`SELECT count(*) FROM entities WHERE kind = 'family'`)).not.toEqual([[0]]);

  rhino.act('move', { ids: [column], by: [1, 0] });
  rhino.act('delete', { ids: [gone] });
  rhino.act('layer', { name: 'Ground Floor::Structure', visible: false });
  expect(await sync(session)).toMatchObject({ reconciled: false, deleted: 1 });
  expect(await ofColumn()).toEqual([[name, category, layer, Number(minx) + 1, elevation]]);
  expect(await rows(`SELECT 1 FROM entities WHERE native_id = '${gone}'`)).toEqual([]);
  const visible = `SELECT json_extract(extra, '$.visible') FROM entities WHERE name = '${category}'`;
  expect(await rows(visible)).toEqual([[0]]);
  expect(await sync(session)).toMatchObject({ changed: 0, deleted: 0 });
});

test('indexes the saved file, and notices when it is saved again or opened in Rhino', async () => {
  const { rhino, path, connect, build, sync, rows } = await begin();
  const { documents } = rhino.rhino;
  rhino.rhino.documents = [];
  const saved = await connect();
  await build(saved);
  const { revision } = await saved.revision();
  expect((await saved.revision()).revision).toBe(revision);
  const count = async () => (await rows('SELECT count(*) FROM entities'))[0]?.[0];
  const before = Number(await count());
  expect(before).toBeGreaterThan(100);

  rhino.rhino.documents = documents;
  await expect(saved.revision()).rejects.toThrow('open in Rhino');
  rhino.act('set', { ids: ['C-01'], name: 'Post' });
  rhino.act('delete', { ids: ['C-02'] });
  await rhino.act('save');
  rhino.rhino.documents = [];
  await expect(saved.revision()).rejects.toThrow('saved again');
  const again = await connect();
  const { changed, ...synced } = await sync(again);
  expect(synced).toMatchObject({ reconciled: true, deleted: 1 });
  // The sync must not read everything again.
  expect(changed).toBeLessThan(5);
  expect(await rows(`SELECT name FROM entities WHERE name IN ('C-01', 'C-02', 'Post')`)).toEqual([['Post']]);
  expect(await count()).toBe(before - 1);
  expect(again.file).toBe(path);
});

test('many objects are requested in parts, and none of them counts as deleted', async () => {
  const { rhino, connect, sent } = await begin();
  const session = await connect();
  const ids = [...rhino.document.state.objects.keys()];
  const many = [...Array.from({ length: 2500 }, (_, place) => `gone ${place}`), ...ids];
  const { batches } = await session.ids(many);
  expect(sent('records').length).toBe(Math.ceil(many.length / 2000));
  expect(batches[0]?.subjects).toEqual(ids);
  expect(batches[0]?.deleted).toHaveLength(2500);
});

test('a user text is a number only if it can be read in one way', async () => {
  const { rhino, connect } = await begin();
  const id = rhino.idOf('C-01');
  const numbers = { '36.5': 36.5, '36,5': 36.5, '0.365': 0.365, '2400': 2400 };
  const texts = { '2.400': null, '1,250': null, '007': null, '24 cm': null };
  const all = { ...numbers, ...texts };
  const set = Object.fromEntries(Object.keys(all).map((text) => [`Width ${text}`, text]));
  rhino.act('run', { op: 'rh.usertext', ids: [id], set });
  const { batches } = await (await connect()).ids([id]);
  const props = batches.flatMap((batch) => batch.props ?? []).filter(([, key]) => key in set);
  expect(Object.fromEntries(props.map(([, , number, text]) => [text, number]))).toEqual(all);
});

test('accepts Rhino files, and reports a missing one', async () => {
  const { home, adapter } = await begin();
  expect(['/a.3DM', '/a.3dmbak', '/a.rvt'].map((path) => adapter.accepts(path))).toEqual([
    true,
    false,
    false,
  ]);
  expect(await adapter.connect(join(home, 'Barn.3dm'), looking)).toEqual({
    ok: false,
    error: 'The file is not on this machine.',
    waiting: true,
  });
});
