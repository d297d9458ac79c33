import { join } from 'node:path';
import { expect, test, vi } from 'vitest';
import { guidOf } from '../../../shared/cad/archicad/guids';
import { fieldsOf } from '../../../shared/read';
import { FLOOR_PLAN } from '../../../simulators/archicad/Project';
import { partGuid } from '../../../simulators/archicad/seed';
import { onTestEnd } from '../../cad/testing/onTestEnd';
import { buildModelIndex } from '../../modelIndex/buildModelIndex';
import { syncModelIndex } from '../../modelIndex/syncModelIndex';
import { storeInProcess } from '../../modelIndex/testing/storeInProcess';
import { connected, openHouse } from '../simulated/openHouse';

const launching = { allowLaunch: true, allowBackground: true, report: () => {} };
const looking = { allowLaunch: false, allowBackground: false, report: () => {} };

test('indexes a house and its later changes', async () => {
  const { home, archicad, connect } = await openHouse();
  const session = await connect();
  const store = storeInProcess();
  onTestEnd(() => store.stop());
  const index = join(home, 'House.sqlite');
  await buildModelIndex(store, index, session, () => {}, new AbortController().signal);
  const rows = async (sql: string, ...params: readonly unknown[]) =>
    (await store.query(index, { sql, params })).rows;
  const wall = partGuid('wall', 'IW-01');

  expect(
    await rows(
      `SELECT e.name, l.name, w.name, g.length, g.loc_kind FROM entities e
        JOIN entities l ON l.native_id = e.level_ref
        JOIN entities w ON w.native_id = e.workset_ref JOIN geometry g ON g.eid = e.eid
        WHERE e.native_id = ?`,
      wall,
    ),
  ).toMatchInlineSnapshot(`
    [
      [
        "IW-01",
        "Ground Floor",
        "Structure - Walls",
        7.67,
        "line",
      ],
    ]
  `);
  // Finds the doors in the wall, and the rooms that they connect.
  expect(
    await rows(
      `SELECT d.name, a.name, b.name FROM entities d
        JOIN relations h ON h.from_eid = d.eid AND h.rel = 'hosted_by' AND h.to_ref = ?
        JOIN relations f ON f.from_eid = d.eid AND f.rel = 'from_room' JOIN entities a ON a.native_id = f.to_ref
        JOIN relations t ON t.from_eid = d.eid AND t.rel = 'to_room' JOIN entities b ON b.native_id = t.to_ref
        ORDER BY d.name`,
      wall,
    ),
  ).toMatchInlineSnapshot(`
    [
      [
        "D-03",
        "Study",
        "Hall",
      ],
      [
        "D-04",
        "Bath",
        "Hall",
      ],
      [
        "D-05",
        "Utility",
        "Hall",
      ],
    ]
  `);
  expect(
    await rows(
      `SELECT DISTINCT z.name FROM relations r JOIN entities z ON z.eid = r.from_eid
        WHERE r.rel = 'bounded_by' AND r.to_ref = ? ORDER BY 1`,
      wall,
    ),
  ).toMatchInlineSnapshot(`
    [
      [
        "Bath",
      ],
      [
        "Hall",
      ],
      [
        "Kitchen",
      ],
      [
        "Study",
      ],
      [
        "Utility",
      ],
    ]
  `);

  archicad.act('change', { ids: ['IW-01'], id: 'IW-99' });
  archicad.act('delete', { ids: ['D-03'] });
  const names = "SELECT name FROM entities WHERE native_id = ? OR name = 'D-03'";
  await vi.waitFor(async () => {
    expect(await syncModelIndex(store, index, session)).toMatchObject({ reconciled: false });
    expect(await rows(names, wall)).toEqual([['IW-99']]);
  });

  // If the last revision is unknown, the versions of all elements are compared. They match those in the
  // index.
  await store.setMeta(index, { revision: 'another', revision_counter: null, doc_version: null });
  expect(await syncModelIndex(store, index, session)).toMatchObject({
    reconciled: true,
    changed: 0,
    deleted: 0,
  });
});

test('counts elements by type, and measures walls by material and story', async () => {
  const { home, archicad, connect } = await openHouse();
  const store = storeInProcess();
  onTestEnd(() => store.stop());
  const index = join(home, 'House.sqlite');
  await buildModelIndex(store, index, await connect(), () => {}, new AbortController().signal);
  const rows = async (sql: string) => (await store.query(index, { sql })).rows;
  const doors: Record<string, number> = {};
  const faces: Record<string, number> = {};
  const add = (sums: Record<string, number>, key: string, value: number) => {
    sums[key] = (sums[key] ?? 0) + value;
  };
  for (const { type, details, floorIndex } of archicad.house.elementsIn(FLOOR_PLAN.guid)) {
    if (type === 'Door') add(doors, String(fieldsOf(details.libPart).name), 1);
    const material = guidOf(details.buildingMaterialId);
    const [a, b] = [fieldsOf(details.begCoordinate), fieldsOf(details.endCoordinate)];
    const length = Math.hypot(Number(a.x) - Number(b.x), Number(a.y) - Number(b.y));
    if (type === 'Wall' && material) add(faces, `${floorIndex} ${material}`, length * Number(details.height));
  }

  const byType = await rows(`SELECT t.name, count(*) FROM entities e
    LEFT JOIN entities t ON t.native_id = e.type_ref WHERE e.category = 'Door' AND e.kind = 'element' GROUP BY e.type_ref`);
  expect(Object.fromEntries(byType)).toEqual(doors);
  const ofOneMaterial = await rows(`SELECT l.extra ->> 'index' || ' ' || m.unique_id, sum(x.area), sum(g.area)
    FROM entities e JOIN materials x USING (eid) JOIN geometry g USING (eid)
    JOIN entities l ON l.native_id = e.level_ref JOIN entities m ON m.native_id = x.material_ref
    WHERE e.category = 'Wall' AND e.type_ref IS NULL GROUP BY 1`);
  const expected = Object.entries(faces).map(([key, area]) => [
    key,
    expect.closeTo(area, 6),
    expect.closeTo(area, 6),
  ]);
  expect(ofOneMaterial).toEqual(expect.arrayContaining(expected));
  expect(ofOneMaterial).toHaveLength(expected.length);
  // Each skin of a composite covers the whole face, whether the add-on reports it, as for walls, or not.
  const insulated = await rows(`SELECT e.category, sum(x.area) / sum(g.area), sum(x.volume) / sum(g.volume)
    FROM entities e JOIN materials x USING (eid) JOIN geometry g USING (eid)
    JOIN entities m ON m.native_id = x.material_ref WHERE m.name = 'Mineral Wool' GROUP BY 1`);
  expect(insulated).toEqual([
    ['Slab', expect.closeTo(1, 6), expect.closeTo(0.05 / 0.25, 6)],
    ['Wall', expect.closeTo(1, 6), expect.closeTo(0.16 / 0.365, 6)],
  ]);
});

test('indexes renamed, added and deleted stories, even if the project wasn’t being followed', async () => {
  const { home, archicad, connect } = await openHouse();
  const session = await connect();
  const store = storeInProcess();
  onTestEnd(() => store.stop());
  const index = join(home, 'House.sqlite');
  await buildModelIndex(store, index, session, () => {}, new AbortController().signal);
  const stories = async () => {
    const sql = "SELECT name FROM entities WHERE kind = 'level' ORDER BY native_id";
    return (await store.query(index, { sql })).rows.flat();
  };
  const edit = (...names: readonly string[]) =>
    archicad.act('stories', {
      stories: names.map((name, story) => ({ index: story, name, level: 3 * story, dispOnSections: true })),
    });
  edit('Entrance', 'Offices', 'Roof', 'Antenna');
  await vi.waitFor(async () => {
    await syncModelIndex(store, index, session);
    expect(await stories()).toEqual(['Entrance', 'Offices', 'Roof', 'Antenna']);
  });
  edit('Entrance', 'Offices', 'Roof');
  await vi.waitFor(async () => {
    await syncModelIndex(store, index, session);
    expect(await stories()).toEqual(['Entrance', 'Offices', 'Roof']);
  });
  expect(await syncModelIndex(store, index, session)).toMatchObject({ changed: 0, reconciled: false });

  edit('Lobby', 'Offices', 'Roof');
  await store.setMeta(index, { revision: 'another', revision_counter: null, doc_version: null });
  expect(await syncModelIndex(store, index, session)).toMatchObject({ reconciled: true, changed: 1 });
  expect(await stories()).toEqual(['Lobby', 'Offices', 'Roof']);
});

test('indexes nothing from another project that is opened in the same Archicad', async () => {
  const { archicad, file, connect } = await openHouse();
  const session = await connect();
  const page = session.page('elements', null);
  archicad.act('open', { path: `${file}.other.pln` });
  await expect(page).rejects.toThrow('The project is not open in Archicad.');
  archicad.act('open', { path: file });
  // The session may have cached data of the other project, so a new connection is needed.
  await expect(session.page('elements', null)).rejects.toThrow('no longer open');
  await expect(session.revision()).rejects.toThrow('no longer open');
});

test('reads every element even if others are deleted during the pass', async () => {
  const { archicad, connect } = await openHouse(600);
  const session = await connect();
  const read: string[] = [];
  let cursor: string | null = null;
  do {
    const page = await session.page('elements', cursor);
    read.push(...(page.batch.subjects ?? []));
    cursor = page.next_cursor;
    if (read.length <= 250) archicad.act('delete', { ids: read.slice(0, 3) });
  } while (cursor !== null);
  const left = archicad.house.elementsIn(FLOOR_PLAN.guid).map(({ guid }) => guid);
  expect(left.filter((id) => !read.includes(id))).toEqual([]);
});

test('reads all data of the requested elements, and reports deleted ones', async () => {
  const { archicad, connect } = await openHouse();
  const session = await connect();
  const wall = partGuid('wall', 'IW-01');
  const zone = partGuid('zone', '0.1');
  const gone = partGuid('lamp', 'L-01');
  archicad.act('delete', { ids: [gone] });
  const { batches } = await session.ids([wall.toLowerCase(), wall, zone, gone, 'story:0']);
  expect(batches.map(({ domain, subjects, deleted }) => [domain, subjects, deleted])).toEqual([
    ['elements', [], [gone]],
    ['elements', [wall, zone], []],
    ['relations', [wall], undefined],
    ['spatial', [zone], undefined],
  ]);
});

test('sends a missing command only once, and marks elements with incomplete data', async () => {
  const { archicad, connect } = await openHouse();
  archicad.act('addOn', { version: '1.2.3' });
  const session = await connect();
  for (const domain of ['mep', 'mep'] as const) await session.page(domain, null);
  expect(archicad.requests.filter(({ command }) => command === 'GetMEPElements')).toHaveLength(1);
  const { rows } = await session.fingerprint(null);
  const ofElements = rows.filter(([id]) => id !== 'doc');
  expect(ofElements.every(([, version]) => /^s\d+\.[\da-f]{10}p$/.test(version))).toBe(true);
});

test('a page fails while a dialog blocks Archicad, instead of omitting rows', async () => {
  const { archicad, connect } = await openHouse();
  const session = await connect();
  archicad.act('dialog', { title: 'Save As' });
  for (const domain of ['catalog', 'types', 'elements', 'views'] as const) {
    await expect(session.page(domain, null), domain).rejects.toThrow('Save As');
  }
  archicad.act('dialog', { title: null });
  expect((await session.page('catalog', null)).batch.entities?.length).toBeGreaterThan(50);
});

test.each([
  ['/p/House.pln', true],
  ['/p/HOUSE.PLN', true],
  ['/p/~House.pln', false],
  ['/p/House Backup.pln', false],
  ['/p/Backup.pln', true],
  ['/p/House.bpn', false],
])('accepts %s as a project: %s', async (path, isProject) => {
  const { adapter } = await openHouse();
  expect(adapter.accepts(path)).toBe(isProject);
});

test('connects only to an open project, unless it may open one', async () => {
  const { archicad, adapter, opener, file } = await openHouse();
  const session = await connected(adapter.connect(file, looking));
  archicad.act('open', { path: null });
  await vi.waitFor(() => expect(session.revision()).rejects.toThrow('no longer open'));
  const error = 'The project is not open in Archicad.';
  expect(await adapter.connect(file, looking)).toEqual({ ok: false, error, waiting: true });
  // Another project is open in this Archicad, and must stay open.
  const background = { ...looking, allowBackground: true };
  expect(await adapter.connect(file, background)).toEqual({ ok: false, error, waiting: true });
  const result = { status: 'failed', app: 'archicad', path: file, message: 'Archicad is too old.' } as const;
  opener.ensureArchicadDocument.mockResolvedValue({ ok: false, result });
  expect(await adapter.connect(file, launching)).toMatchObject({
    error: 'Archicad is too old.',
    waiting: true,
  });
});

test.each([
  ['closes a project that it had opened', () => {}, 1],
  [
    'leaves it open if someone has changed it',
    (house: House): void => void house.archicad.act('delete', { ids: ['D-03'] }),
    0,
  ],
  [
    'leaves it open if its stories were edited',
    (house: House): void => void house.archicad.act('stories', { stories: house.archicad.house.stories }),
    0,
  ],
  [
    'leaves it open if a page shows it',
    (house: House): void => void house.live.archicadViewerWatching.mockReturnValue(true),
    0,
  ],
] as const)('%s', async (_what, work, closings) => {
  const house = await openHouse();
  const { adapter, opener, instances, journals, file, archicad } = house;
  archicad.act('close');
  opener.ensureArchicadDocument.mockImplementation(async () => {
    archicad.act('open', { path: file });
    const [instance] = await instances.archicadInstances();
    if (!instance) throw new Error('there is no Archicad');
    return { ok: true, instance, opened: 'emptyInstance' };
  });
  const session = await connected(adapter.connect(file, launching));
  expect(session.background).toBe(true);
  work(house);
  await vi.waitFor(async () => {
    const { modified } = (await journals.runningJournal(file)?.version()) ?? {};
    expect(modified).toBe(closings === 0 && !house.live.archicadViewerWatching());
  });
  await session.close();
  expect(opener.releaseOpenedArchicad).toHaveBeenCalledTimes(closings);
});

type House = Awaited<ReturnType<typeof openHouse>>;
