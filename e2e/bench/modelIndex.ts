import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { DatabaseSync, type SQLInputValue, type StatementSync } from 'node:sqlite';
import type { IndexBatch } from '../../src/main/modelIndex/batch';
import { buildModelIndex } from '../../src/main/modelIndex/buildModelIndex';
import { MIGRATIONS } from '../../src/main/modelIndex/schema';
import type { IndexSession } from '../../src/main/modelIndex/session';
import { IndexStore } from '../../src/main/modelIndex/store/IndexStore';
import { syncModelIndex } from '../../src/main/modelIndex/syncModelIndex';
import { MemoryModel } from '../../src/main/modelIndex/testing/MemoryModel';
import { buildWorker } from '../../src/main/workers/testing/buildWorker';
import { startChild } from '../../src/main/workers/workers';
import { inTransaction } from '../../src/node/sqlite';
import { alternate, type Figure, median, timed } from './figure';

const ELEMENTS = 100_000;
const PAGE = 500;
const PROPS = 12;

const idOf = (index: number) => `8C1F${String(index).padStart(8, '0')}-0000-4000-8000-000000000000`;

/** Pages of elements in the format of Archicad's add-on. */
const pages: readonly IndexBatch[] = Array.from({ length: ELEMENTS / PAGE }, (_, page) => {
  const numbers = Array.from({ length: PAGE }, (_, index) => page * PAGE + index);
  return {
    domain: 'elements',
    subjects: numbers.map(idOf),
    entities: numbers.map((index) => ({
      id: idOf(index),
      unique_id: idOf(index),
      kind: 'element',
      category: 'Wall',
      class: 'Wall',
      name: `AW-${index}`,
      level: `story:${index % 20}`,
      workset: 'layer:3',
      version: `s${index}.1`,
      extra: { drawIndex: index },
    })),
    props: numbers.flatMap((index) =>
      Array.from({ length: PROPS }, (_, prop) =>
        prop % 2 === 0
          ? ([idOf(index), `prop-${prop}`, index / 10, `${index / 10} m`, null, 0] as const)
          : ([idOf(index), `prop-${prop}`, null, `Brick type ${(index * prop) % 97}`, null, 0] as const),
      ),
    ),
    geometry: numbers.map((index) => ({
      id: idOf(index),
      bbox: [index, 0, 0, index + 5, 1, 3],
      elevation: 0,
    })),
  };
});

function sessionOfPages(model: MemoryModel): IndexSession {
  return {
    ...model.session(),
    info: async () => ({
      ...(await model.session().info()),
      domains: ['elements'],
      counts: { elements: ELEMENTS },
    }),
    page: async (domain, cursor) => {
      const index = Number(cursor ?? 0);
      return {
        ...model.revision,
        batch: pages[index] ?? { domain },
        next_cursor: index + 1 < pages.length ? String(index + 1) : null,
        progress: { done: (index + 1) * PAGE, total: ELEMENTS },
      };
    },
  };
}

const put = (statement: StatementSync, ...values: readonly (SQLInputValue | undefined)[]) =>
  statement.run(...values.map((value) => value ?? null));

/** Inserts the same rows directly into the database. */
function insertRows(file: string): void {
  const database = new DatabaseSync(file);
  database.exec('PRAGMA journal_mode = WAL; PRAGMA synchronous = NORMAL; PRAGMA cache_size = -65536');
  database.exec(MIGRATIONS.join(''));
  const entity = database.prepare(
    `INSERT INTO entities (eid, native_id, unique_id, kind, category, class, name, level_ref, workset_ref, version, extra, domain, seq)
     VALUES (?, ?, ?, ?, ?, ?, ?, ?, ?, ?, ?, 'elements', 1)`,
  );
  const prop = database.prepare('INSERT INTO props (eid, kid, num, text, ref, ro) VALUES (?, ?, ?, ?, ?, ?)');
  const box = database.prepare('INSERT INTO bbox_rtree VALUES (?, ?, ?, ?, ?, ?, ?)');
  const geometry = database.prepare(
    'INSERT INTO geometry (eid, minx, miny, minz, maxx, maxy, maxz, elevation) VALUES (?, ?, ?, ?, ?, ?, ?, ?)',
  );
  const search = database.prepare('INSERT INTO search (rowid, name, body) VALUES (?, ?, ?)');
  let eid = 0;
  for (const { entities = [], props = [], geometry: places = [] } of pages) {
    inTransaction(database, () => {
      entities.forEach(({ id, kind, category, class: type, name, level, workset, version, extra }, index) => {
        eid += 1;
        put(entity, eid, id, id, kind, category, type, name, level, workset, version, JSON.stringify(extra));
        const own = props.slice(index * PROPS, (index + 1) * PROPS);
        for (const [kid, [, , num, text, ref]] of own.entries()) put(prop, eid, kid, num, text, ref, 0);
        const [minX, minY, minZ, maxX, maxY, maxZ] = places[index]?.bbox ?? [];
        put(geometry, eid, minX, minY, minZ, maxX, maxY, maxZ, 0);
        put(box, eid, minX, maxX, minY, maxY, minZ, maxZ);
        put(search, eid, name, own.flatMap(([, , num, text]) => (num === null ? text : [])).join(' '));
      });
    });
  }
  database.close();
}

async function withStore<Result>(
  work: (store: IndexStore, folder: string) => Promise<Result>,
): Promise<Result> {
  const folder = mkdtempSync(join(tmpdir(), 'dolva-bench-'));
  const program = await buildWorker(
    new URL('../../src/main/modelIndex/store/indexWorker.ts', import.meta.url),
  );
  const store = new IndexStore(() => startChild(program));
  try {
    return await work(store, folder);
  } finally {
    await store.stop();
    rmSync(folder, { recursive: true });
  }
}

const build = (store: IndexStore, file: string, model = new MemoryModel()) =>
  buildModelIndex(store, file, sessionOfPages(model), () => {}, new AbortController().signal);

export const indexBuild: Figure = {
  name: 'An index of 100,000 elements with their properties',
  baseline: 'inserting the same rows',
  atMost: 2,
  measure: () =>
    withStore((store, folder) => {
      let round = 0;
      return alternate(
        3,
        () => {
          round += 1;
          return timed(() => build(store, join(folder, `ours-${round}.sqlite`)));
        },
        () => timed(async () => insertRows(join(folder, `plain-${round}.sqlite`))),
      );
    }),
};

export const indexChange: Figure = {
  name: 'A change of 100 elements taken into an index of 100,000',
  baseline: 'one second',
  atMost: 1,
  measure: () =>
    withStore(async (store, folder) => {
      const file = join(folder, 'House.sqlite');
      const model = new MemoryModel();
      await build(store, file, model);
      const times: number[] = [];
      for (const name of ['first', 'second', 'third']) {
        for (let index = 0; index < 100; index += 1) model.change(idOf(index * 900), { name });
        times.push(await timed(() => syncModelIndex(store, file, model.session())));
      }
      return { ours: median(times), plain: 1000 };
    }),
};

/** The query that the agent's tools generate for "walls with a 7 in their number that are wider than 500". */
const FILTER = `
  SELECT e.native_id, e.name, e.category, e.level_ref,
    (SELECT p.text FROM props p JOIN prop_keys k USING (kid) WHERE p.eid = e.eid AND k.key = 'prop-1') AS brick
  FROM entities e
  WHERE e.category = 'Wall' AND e.name LIKE '%7%' AND EXISTS (
    SELECT 1 FROM props p JOIN prop_keys k USING (kid) WHERE p.eid = e.eid AND k.key = 'prop-2' AND p.num > 500
  )
  ORDER BY e.name LIMIT 201`;

export const indexQuery: Figure = {
  name: 'Asking an index of 100,000 elements for some walls',
  baseline: 'the bare statement',
  atMost: 1.5,
  measure: () =>
    withStore(async (store, folder) => {
      const file = join(folder, 'House.sqlite');
      await build(store, file);
      const plain = new DatabaseSync(file, { readOnly: true });
      const times = await alternate(
        50,
        () => timed(() => store.query(file, { sql: FILTER })),
        () => timed(async () => plain.prepare(FILTER).all()),
      );
      plain.close();
      return times;
    }),
};
