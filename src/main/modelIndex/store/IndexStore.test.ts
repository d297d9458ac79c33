import { join } from 'node:path';
import { setTimeout as wait } from 'node:timers/promises';
import { afterEach, beforeAll, beforeEach, expect, test } from 'vitest';
import { temporaryFolder } from '../../agent/testing/temporaryFolder';
import { buildWorker } from '../../workers/testing/buildWorker';
import { type RunningWorker, startChild } from '../../workers/workers';
import { IndexStore } from './IndexStore';

let program: URL;
beforeAll(async () => {
  program = await buildWorker(new URL('./indexWorker.ts', import.meta.url));
});

let store: IndexStore;
let file: string;
let child: RunningWorker;
beforeEach(() => {
  file = join(temporaryFolder(), 'House.sqlite');
  store = new IndexStore(() => {
    child = startChild(program);
    return child;
  });
});
afterEach(() => store.stop());

const manyWalls = (name: string) => ({
  domain: 'elements' as const,
  entities: Array.from({ length: 40_000 }, (_, index) => ({
    id: `W${index}`,
    kind: 'element',
    class: 'Wall',
    name,
  })),
});

test('a query that never ends is stopped, and the next one works', async () => {
  await store.open(file);
  const sql = 'WITH RECURSIVE n(i) AS (SELECT 1 UNION ALL SELECT i + 1 FROM n) SELECT count(*) FROM n';
  await expect(store.query(file, { sql, timeoutMs: 500 })).rejects.toThrow(
    'index store: query took longer than 1 s',
  );
  expect(await store.query(file, { sql: 'SELECT 1 AS one' })).toMatchObject({ rows: [[1]] });
});

test('killing the process during a write leaves the index unchanged', async () => {
  await store.apply(file, { batches: [manyWalls('old')] });
  const cut = store.apply(file, { batches: [manyWalls('new')] });
  await wait(150);
  child.kill();
  await expect(cut).rejects.toThrow('index store stopped');
  const sql = `SELECT (SELECT integrity_check FROM pragma_integrity_check),
    count(*), min(name), max(name), (SELECT count(*) FROM search WHERE search MATCH 'old') FROM entities`;
  expect((await store.query(file, { sql })).rows).toEqual([['ok', 40_000, 'old', 'old', 40_000]]);
  expect(await store.apply(file, { batches: [manyWalls('new')] })).toMatchObject({ seq: 2 });
});

test('a material whose face is unknown has no area instead of 0', async () => {
  const batch = { domain: 'elements' as const, materials: [['C1', 'mat:concrete', 0, 0.5] as const] };
  await store.apply(file, { batches: [batch] });
  expect((await store.query(file, { sql: 'SELECT sum(area), volume FROM materials' })).rows).toEqual([
    [null, 0.5],
  ]);
});
