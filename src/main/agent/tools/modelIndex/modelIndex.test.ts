import { join } from 'node:path';
import { afterEach, beforeEach, describe, expect, test } from 'vitest';
import type { ModelIndexEntryStatus } from '../../../../shared/records/models';
import type { IndexBatch } from '../../../modelIndex/batch';
import type { IndexedModel } from '../../../modelIndex/modelIndex';
import type { IndexStore } from '../../../modelIndex/store/IndexStore';
import { storeInProcess } from '../../../modelIndex/testing/storeInProcess';
import { indexReading } from '../../testing/indexReading';
import { openAgent } from '../../testing/openAgent';
import { temporaryFolder } from '../../testing/temporaryFolder';

const BATCH: IndexBatch = {
  domain: 'elements',
  entities: [
    {
      id: 'W1',
      kind: 'element',
      category: 'OST_Walls',
      class: 'Wall',
      name: 'North',
      type: 'T',
      level: 'L0',
    },
    { id: 'W2', kind: 'element', category: 'OST_Walls', class: 'Wall', name: 'South "A"', level: 'L0' },
    {
      id: 'D1',
      kind: 'element',
      category: 'OST_Doors',
      class: 'Door',
      name: 'Entrance',
      extra: { width: 1 },
    },
    { id: 'T', kind: 'type', name: 'Brick 36' },
    { id: 'L0', kind: 'level', name: 'Ground Floor' },
  ],
  prop_keys: [
    { key: 'FIRE', name: 'Fire Rating' },
    { key: 'WIDTH', name: 'Width', unit: 'm' },
    { key: 'HOST', name: 'HOST' },
    { key: 'MARK', name: 'a "b"' },
  ],
  props: [
    ['T', 'FIRE', null, 'F30', null, 0],
    ['W1', 'FIRE', null, 'F90', null, 0],
    ['T', 'WIDTH', 0.365, '36.5 cm', null, 0],
    ['D1', 'WIDTH', 1.1, null, null, 0],
    ['D1', 'HOST', null, 'North', 'W1', 0],
    ['D1', 'MARK', null, '2.50', null, 0],
    ['D1', 'FIRE', null, '', null, 0],
  ],
  geometry: [
    { id: 'W1', bbox: [0, 0, 0, 10, 0.4, 3], loc: { kind: 'line' }, length: 10 },
    { id: 'W2', bbox: [0, 8, 0, 10, 8.4, 3] },
  ],
  relations: [['D1', 'hosted_by', 'W1', null]],
  issues: [{ key: 'overlap', severity: 'warning', text: 'Walls overlap.', ids: ['W1'] }],
};

let store: IndexStore;
let models: IndexedModel[];
let call: (name: string, args?: object, projectId?: string | null) => Promise<unknown>;
let isOff = false;
let warning: string | undefined;
let isGone = false;

beforeEach(async () => {
  store = storeInProcess();
  isOff = false;
  warning = undefined;
  isGone = false;
  models = [modelAt('/p/House.rvt')];
  for (const { file } of models) await store.apply(file, { batches: [BATCH] });
  const modelIndex = {
    ...indexReading(store, () => models),
    findModels: async () => ['/p/House.rvt'],
    projectIndexingOff: async () => isOff,
    ensureFresh: async (_id: string, model: string) => ({
      model,
      revision: 'r1',
      fresh: !warning,
      live: true,
      pending: [],
      incomplete: warning,
      isGone,
    }),
    index: async (projectId: string) => ({
      projectId,
      folder: '',
      models: models.map(({ status }) => status),
      blocking: false,
      plugins: [],
    }),
  };
  const { call: ask, agent } = openAgent({ modelIndex });
  agent.services.projectRoots.choose('p', '/p');
  agent.services.projectRoots.set('p', ['/p']);
  call = async (name, args = {}, project_id = 'p') => {
    const answer = await ask('function', { name, arguments: args }, { project_id });
    // The result of a function is in `output`.
    return answer.ok ? (answer.result as { output: unknown }).output : answer;
  };
});
afterEach(() => store.stop());

function modelAt(path: string, status: Partial<ModelIndexEntryStatus> = {}): IndexedModel {
  const file = join(temporaryFolder(), 'index.sqlite');
  const known: ModelIndexEntryStatus = {
    path,
    name: path,
    app: 'revit',
    state: 'ready',
    usable: true,
    stage: null,
    domain: null,
    done: 0,
    total: null,
    etaS: null,
    error: null,
    revision: 'r1',
    file,
    indexedAt: null,
  };
  return { projectId: 'p', path, file, status: { ...known, ...status } };
}

const ids = async (filter: object) => {
  const { rows } = (await call('model_query', { filter })) as { rows: { id: string }[] };
  return rows.map(({ id }) => id);
};

test.each([
  [{ kind: 'level' }, ['L0']],
  [{ category: 'Walls' }, ['W1', 'W2']],
  [{ category: 'OST_Doors' }, ['D1']],
  [{ level: 'Ground Floor', name_contains: 'nor' }, ['W1']],
  [{ type: 'Brick 36' }, ['W1']],
  [{ ids: ['D1', 'W2', 'gone'] }, ['W2', 'D1']],
  [{ ids: 'D1' }, ['D1']],
  // Parameters of a type also apply to its elements.
  [{ where: [{ param: 'Fire Rating', value: 'F30' }] }, ['W1', 'T']],
  [{ kind: 'element', where: [{ param: 'FIRE', op: 'missing' }] }, ['W2', 'D1']],
  [{ where: [{ param: 'Width', op: '>', value: 1 }] }, ['D1']],
  [{ where: [{ param: 'Width', op: 'contains', value: 36 }] }, ['W1', 'T']],
  [{ where: [{ param: 'Width', op: '>', value: '1' }] }, ['D1']],
  [{ where: [{ param: 'Width', value: '0.365' }] }, ['W1', 'T']],
  [{ where: [{ param: 'Width', op: '!=', value: '0.365' }] }, ['D1']],
  // Numbers that the program stores as text can also be compared.
  [{ where: [{ param: 'MARK', op: '>', value: 2 }] }, ['D1']],
  [{ where: [{ param: 'HOST', op: '>', value: 2 }] }, []],
  // Empty fields are ignored.
  [{ kind: 'level', category: '', ids: [], where: [], bbox: null, related: {} }, ['L0']],
  [{ kind: 'level', ids: [''], where: [{ param: '', op: '=', value: null }], bbox: [null] }, ['L0']],
  [{ bbox: [0, 7, 0, 20, 20, 1] }, ['W2']],
  [{ name_contains: 'r_h' }, []],
  [{ related: { rel: 'hosted_by', to: 'W1' } }, ['D1']],
  [{ related: { rel: 'hosted_by', to: 'W2' } }, []],
])('finds the entities that match %j', async (filter, found) => {
  expect(await ids(filter)).toEqual(found);
});

test.each([
  [
    { where: [{ param: 'fire rating', op: 'missing' }] },
    'This model has no parameter "fire rating". Near it: "Fire Rating", "FIRE".',
  ],
  [{ category: 'Wall' }, 'This model has no category "Wall". Near it: "OST_Walls".'],
  [{ level: 'Roof' }, 'This model has no level "Roof". There is "Ground Floor", "L0".'],
  [
    { where: [{ param: 'FIRE', op: 'is' }] },
    'Unknown operator "is". Available operators: = != < <= > >= contains exists missing',
  ],
  [
    { where: [{ parameter: 'FIRE' }] },
    'An item of `where` has no field "parameter". Available fields: param, op, value.',
  ],
  // Elements without a fire rating don't have an empty one.
  [
    { where: [{ param: 'FIRE', value: '' }] },
    '"FIRE" is compared with nothing: use the op "missing" or "exists".',
  ],
  [{ where: { param: 'FIRE' } }, '`where` is a list of { param, op, value }.'],
  [
    { category: 'Walls', where: [{ param: 'MARK', op: '>', value: 2 }] },
    'None of these elements has a value for "MARK". There is "Fire Rating", "Width".',
  ],
  [
    { where: [{ param: 'Width', op: '>', value: '0.2 m' }] },
    '"Width" holds numbers: compare it with a number, not with "0.2 m".',
  ],
  [{ category: ['Walls', 'Doors'] }, '`category` is a single text.'],
  [{ related: 'W1' }, '`related` is { rel, to }.'],
  [{ related: { to: 'W1' } }, '`related` needs a `rel`.'],
  ['{"category":"Walls"}', '`filter` is an object, such as { "category": "Walls" }.'],
  [{ bbox: [1, 2] }, '`bbox` is a list of six numbers: minx, miny, minz, maxx, maxy, maxz.'],
])('refuses filters that would give misleading results: %j', async (filter, error) => {
  expect(await call('model_query', { filter })).toEqual({ error });
});

test('refuses to compare texts that can be read in two ways', async () => {
  const props = [['W2', 'DEPTH', null, '2.400', null, 0]] as const;
  await store.apply(models[0]?.file ?? '', { batches: [{ domain: 'spatial', props }] });
  const depth = (condition: object) =>
    call('model_query', { filter: { where: [{ param: 'DEPTH', ...condition }] } });
  expect(await depth({ op: '>', value: 2 })).toEqual({ error: expect.stringContaining('such as "2.400"') });
  expect(await depth({ value: '2.400' })).toMatchObject({ count: 1 });
});

test('types are counted only on request, and boxes are compared exactly far from the origin', async () => {
  const entities = [
    { id: 'T2', kind: 'type', category: 'OST_Doors', name: 'Door 90' },
    { id: 'D2', kind: 'element', category: 'OST_Doors', name: 'Back' },
  ];
  const geometry = [{ id: 'D2', bbox: [400_123.1, 5_300_457.1, 0, 400_124.1, 5_300_457.4, 2] }];
  await store.apply(models[0]?.file ?? '', { batches: [{ domain: 'types', entities, geometry }] });
  expect(await ids({ category: 'Doors' })).toEqual(['D1', 'D2']);
  expect(await ids({ category: 'Doors', kind: 'type' })).toEqual(['T2']);
  const above = (y: number) => ids({ bbox: [400_123, y, 0, 400_125, y + 1, 1] });
  expect([await above(5_300_457.3), await above(5_300_457.5)]).toEqual([['D2'], []]);
});

test('a count from an unfinished index comes with a warning', async () => {
  const incomplete = 'Only 3 of 9 entities have been read.';
  warning = incomplete;
  expect(await call('model_query')).toMatchObject({ incomplete, count: 5 });
  expect(await call('model_search', { text: 'north' })).toMatchObject({ incomplete });
  expect(await call('model_get', { ids: ['W1'] })).toMatchObject({ incomplete });
  expect(await call('model_index_status')).toMatchObject({ models: [{ incomplete }] });
});

test('a renamed model no longer answers under its old name', async () => {
  models.push(modelAt('/p/Villa.rvt'));
  isGone = true;
  expect(await call('model_query', { model: 'House' })).toEqual({
    error: '/p/House.rvt was renamed, moved or deleted. Models: /p/Villa.rvt',
  });
});

test('columns with the same name are all returned', async () => {
  const sql =
    "SELECT e.name, l.name, 1 AS name_2, 2 AS name FROM entities e, entities l WHERE e.native_id = 'W1' AND l.native_id = 'L0'";
  expect(await call('model_query', { sql })).toMatchObject({
    rows: [{ name: 'North', name_3: 'Ground Floor', name_2: 1, name_4: 2 }],
  });
});

test('reports the unit in which numbers are compared', async () => {
  const filter = { where: [{ param: 'Width', op: '>', value: 365 }] };
  expect(await call('model_query', { filter })).toMatchObject({ count: 0, compared_in: { Width: 'm' } });
});

test('refuses more ids or columns than it can answer, instead of leaving some out', async () => {
  const many = (count: number) => Array.from({ length: count }, (_, at) => `W${at}`);
  expect(await call('model_query', { filter: { ids: many(5001) } })).toEqual({
    error: 'Pass at most 5000 `ids` at a time.',
  });
  expect(await call('model_query', { params_out: many(31) })).toEqual({
    error: 'Pass at most 30 `params_out` at a time.',
  });
});

test('refuses a field that isn’t in the filter', async () => {
  expect(await call('model_query', { category: 'Walls' })).toEqual({ error: 'Pass `category` in `filter`.' });
  expect(await call('model_query', { sql: 'SELECT 1', filter: { category: 'Walls' } })).toEqual({
    error: 'Pass `sql` or `filter`, not both.',
  });
});

test('returns requested parameters as columns, with the element’s value before that of its type', async () => {
  const args = { filter: { class: 'Wall' }, params_out: ['Fire Rating', 'a "b"', 'WIDTH'] };
  expect(await call('model_query', args)).toMatchObject({
    rows: [
      { name: 'North', type_name: 'Brick 36', 'Fire Rating': 'F90', 'a "b"': null, WIDTH: '36.5 cm' },
      { name: 'South "A"', 'Fire Rating': null },
    ],
  });
});

test('reports whether there are more rows than returned', async () => {
  const counts = async (args: object) => {
    const { count, truncated, total } = (await call('model_query', args)) as Record<string, unknown>;
    return total === undefined ? [count, truncated] : [count, truncated, total];
  };
  expect(await counts({ limit: 2, filter: { kind: 'element' } })).toEqual([2, true, 3]);
  expect(await counts({ limit: 1, offset: 1, params_out: ['FIRE'] })).toEqual([1, true, 5]);
  expect(await counts({ limit: 3, filter: { kind: 'element' } })).toEqual([3, false]);
  expect(await counts({ limit: 0, offset: 4 })).toEqual([1, false]);
  expect(await call('model_query', { sql: 'SELECT 1', offset: 1 })).toEqual({
    error: 'With `sql`, write OFFSET in the statement.',
  });
  expect(await counts({ sql: 'SELECT 1 LIMIT 9 OFFSET 0', offset: 1, filter: { ids: [''] } })).toEqual([
    1,
    false,
  ]);
  const sql =
    'WITH RECURSIVE n (i) AS (SELECT 1 UNION ALL SELECT i + 1 FROM n WHERE i < 9999) SELECT i FROM n';
  expect(await counts({ limit: 5000, sql })).toEqual([2000, true]);
  const large = 'WITH n (i) AS (VALUES (1), (2), (3)) SELECT hex(zeroblob(1000000)) FROM n';
  expect(await counts({ sql: large })).toEqual([2, true]);
  expect(await call('model_query', { sql: 'SELECT hex(zeroblob(3000000))' })).toEqual({
    error: 'The first row alone is too much for one answer: select less of it.',
  });
});

test.each([
  ['-- walls first\nSELECT name FROM entities WHERE native_id = ?;', { rows: [{ name: 'North' }] }],
  ["/* both */ SELECT 'a; b' AS name", { rows: [{ name: 'a; b' }] }],
  ['SELECT 1; SELECT 2', { error: 'Only one statement per call.' }],
  ['DELETE FROM entities', { error: 'Only one read-only statement (SELECT / WITH) is allowed.' }],
  ['PRAGMA user_version = 9', { error: 'Only one read-only statement (SELECT / WITH) is allowed.' }],
  ['WITH x AS (SELECT 1) DELETE FROM entities', { error: expect.stringMatching(/^SQL error: /) }],
  ['SELECT unknown', { error: 'SQL error: no such column: unknown' }],
])('runs only read-only statements of the agent: %s', async (sql, answer) => {
  expect(await call('model_query', { sql, params: sql.includes('?') ? ['W1'] : [] })).toMatchObject(answer);
  expect(await ids({ class: 'Wall' })).toHaveLength(2);
});

test('returns everything about an entity, and the unknown ids', async () => {
  const got = await call('model_get', { ids: ['W1', 'X', 'D1'] });
  expect(got).toMatchObject({ missing: ['X'], freshness: { fresh: true } });
  const { entities } = got as { entities: { id: string }[] };
  const entity = (wanted: string) => entities.find(({ id }) => id === wanted);
  expect(entity('W1')).toEqual({
    id: 'W1',
    kind: 'element',
    category: 'OST_Walls',
    class: 'Wall',
    name: 'North',
    type_ref: 'T',
    level_ref: 'L0',
    params: { 'Fire Rating (FIRE)': 'F90' },
    type_params: {
      'Fire Rating (FIRE)': 'F30',
      'Width (WIDTH)': { value: 0.365, unit: 'm', text: '36.5 cm' },
    },
    geometry: {
      minx: 0,
      miny: 0,
      minz: 0,
      maxx: 10,
      maxy: 0.4,
      maxz: 3,
      loc_kind: 'line',
      loc: { kind: 'line' },
      length: 10,
    },
    referenced_by: [{ rel: 'hosted_by', from: 'D1', kind: 'element', name: 'Entrance' }],
    warnings: [{ severity: 'warning', text: 'Walls overlap.' }],
  });
  expect(entity('D1')).toMatchObject({
    extra: { width: 1 },
    params: { HOST: { ref: 'W1', text: 'North' }, 'Width (WIDTH)': { value: 1.1, unit: 'm' } },
    relations: [{ rel: 'hosted_by', to: 'W1' }],
  });
  expect(await call('model_get', { ids: 'W1', include: 'issues' })).not.toHaveProperty('entities.0.params');
  expect(await call('model_get', { ids: 'W1', include: ['parameters'] })).toMatchObject({
    error: expect.stringContaining('no part "parameters": params, type_params'),
  });
});

test('finds elements of Archicad by their GUIDs in any spelling', async () => {
  const guid = 'C0FFEE00-0000-4000-8000-00000000CAFE';
  const composite = 'comp:C0FFEE00-0000-4000-8000-00000000BEEF';
  models = [modelAt('/p/House.pln', { app: 'archicad' })];
  const entities = [{ id: guid, kind: 'element' as const, name: 'Wall', type: composite }];
  await store.apply(models[0]?.file ?? '', { batches: [{ domain: 'elements', entities }] });
  expect(await ids({ ids: [guid.toLowerCase()], type: composite.toLowerCase() })).toEqual([guid]);
  expect(await call('model_get', { ids: [guid.toLowerCase()] })).toMatchObject({
    entities: [{ id: guid }],
    missing: [],
  });
});

test('finds models and elements whose names have umlauts', async () => {
  models = [modelAt('/p/Bürohaus.rvt'.normalize('NFD'))];
  const entities = [{ id: '1', kind: 'element' as const, name: 'Öffnung' }];
  const prop_keys = [{ key: 'USE', name: 'Use' }];
  const props = [['1', 'USE', null, 'Überströmung', null, 0]] as const;
  await store.apply(models[0]?.file ?? '', {
    batches: [{ domain: 'elements', entities, prop_keys, props }],
  });
  const filter = { name_contains: 'öffnung', where: [{ param: 'Use', op: 'contains', value: 'über' }] };
  expect(await call('model_query', { model: 'bürohaus', filter })).toMatchObject({ count: 1 });
});

test('reports which of many ids were not read', async () => {
  const many = Array.from({ length: 201 }, (_, number) => `X${number}`);
  expect(await call('model_get', { ids: many })).toMatchObject({
    missing: many.slice(0, 200),
    ids_left_out: ['X200'],
  });
});

test('reports that values of an element were left out', async () => {
  const cells = Array.from({ length: 10_001 }, (_, row) => ['S', 'body', row, 0, 'x'] as const);
  const entities = [{ id: 'S', kind: 'view' as const, name: 'Doors' }];
  await store.apply(models[0]?.file ?? '', { batches: [{ domain: 'views', entities, cells }] });
  expect(await call('model_get', { ids: ['S'] })).toMatchObject({
    entities: [{ cells_left_out: 8000 }],
    incomplete: expect.stringContaining('pass fewer `ids`'),
  });
});

test('searches names and values, even for texts that aren’t valid queries', async () => {
  const found = async (text: string) => {
    const { results } = (await call('model_search', { text })) as {
      results: { id: string; match: string }[];
    };
    return results.map(({ id, match }) => [id, match]);
  };
  expect(await found('f90 OR entrance')).toEqual(
    expect.arrayContaining([
      ['W1', '[F90]'],
      ['D1', '2.50'],
    ]),
  );
  expect(await found('south "a')).toEqual([['W2', '']]);
  // Whole words come first, followed by words that contain the text or its singular.
  const names = ['Stahlbeton', 'Beton', 'Öffnung 1', 'Deckenöffnung', 'Kapı', 'ISITICI', 'Кухня'];
  const entities = names.map((name) => ({ id: name, kind: 'element', name }));
  await store.apply(models[0]?.file ?? '', { batches: [{ domain: 'elements', entities }] });
  expect((await found('BETON')).map(([id]) => id)).toEqual(['Beton', 'Stahlbeton']);
  expect((await found('öffnung')).map(([id]) => id)).toEqual(['Öffnung 1', 'Deckenöffnung']);
  expect((await found('KAPI')).map(([id]) => id)).toEqual(['Kapı']);
  expect((await found('ısıtıcı')).map(([id]) => id)).toEqual(['ISITICI']);
  expect((await found('КУХНЯ')).map(([id]) => id)).toEqual(['Кухня']);
  expect((await found('entrances')).map(([id]) => id)).toEqual(['D1']);
  expect(await found('unknowable')).toEqual([]);
  expect(await call('model_search', { text: ' ' })).toEqual({ error: 'Pass `text`.' });
  expect(await call('model_search', { text: 'f90', kind: 'wall' })).toMatchObject({
    error: /no kind "wall"/,
  });
  expect(await call('model_search', { text: 'f90 OR entrance', limit: 1 })).toMatchObject({
    count: 1,
    truncated: true,
  });
});

describe('choosing the model', () => {
  test('a part of the name is enough, and is required if there are several models', async () => {
    const house = models[0]?.path;
    models.push(modelAt('/p/Garage.pln', { usable: false, state: 'building', stage: 'Reading elements' }));
    expect(await call('model_query', { model: 'HOUSE' })).toMatchObject({ model: house });
    expect(await call('model_query')).toEqual({
      error: 'The project has 2 models; pass `model`: /p/House.rvt, /p/Garage.pln',
    });
    expect(await call('model_query', { model: 'shed' })).toEqual({
      error: 'No indexed model matches shed. Models: /p/House.rvt, /p/Garage.pln',
    });
    expect(await call('model_query', { model: 'garage' })).toEqual({
      error:
        'The index of Garage.pln is not usable yet (building: Reading elements). Read the model live with native_test meanwhile.',
      indexing: 'building',
    });
  });

  test('models with the same name in different folders are told apart by their paths', async () => {
    models.push(modelAt('/p/old/House.rvt'));
    expect(await call('model_get', { model: 'House.rvt', ids: ['W1'] })).toEqual({
      error: 'Several models match House.rvt; pass the path as `model`: /p/House.rvt, /p/old/House.rvt',
    });
    expect(await call('model_get', { model: '/p/House.rvt', ids: ['W1'] })).toMatchObject({ missing: [] });
  });

  test('reports why there is no model', async () => {
    models = [];
    expect(await call('model_query')).toMatchObject({ error: /no indexed models/ });
    expect(await call('model_query', {}, null)).toMatchObject({ error: /no project/ });
    isOff = true;
    expect(await call('model_query')).toMatchObject({ error: /skip it/ });
    expect(await call('model_index_status')).toMatchObject({ indexing: 'off', found: ['/p/House.rvt'] });
  });
});

test('reports the models that could not be indexed', async () => {
  const waiting = { usable: false, state: 'plugin', error: 'Needs the Revit plugin.' } as const;
  models.push(modelAt('/p/Tower.rvt', waiting));
  expect(await call('index_models')).toEqual({
    models: 2,
    not_usable: [{ model: '/p/Tower.rvt', state: 'plugin', error: waiting.error }],
  });
});

test('describes the indexes and all columns of their tables', async () => {
  models.push(modelAt('/p/Garage.pln', { usable: false, state: 'building', done: 3, total: 9 }));
  const status = (await call('model_index_status')) as { models: object[]; tables: string };
  expect(status.models).toMatchObject([
    { model: '/p/House.rvt', entities: { element: 3, type: 1, level: 1 }, freshness: { fresh: true } },
    { model: '/p/Garage.pln', progress: { done: 3, total: 9 } },
  ]);
  const { rows } = await store.query(models[0]?.file ?? '', {
    sql: `SELECT t.name, group_concat(c.name, ', ') FROM pragma_table_list t, pragma_table_info(t.name) c
      WHERE t.schema = 'main' AND t.type IN ('table', 'virtual') AND t.name NOT LIKE 'sqlite_%' GROUP BY t.name`,
  });
  const missing = rows
    .map(([name, columns]) => `${name}(${columns})`)
    .filter((table) => !status.tables.includes(table));
  expect(missing).toEqual([]);
});
