import { once } from 'node:events';
import { closeSync, existsSync, openSync, statSync, writeSync } from 'node:fs';
import { join } from 'node:path';
import { DatabaseSync } from 'node:sqlite';
import { Worker } from 'node:worker_threads';
import { afterEach, beforeEach, describe, expect, test } from 'vitest';
import { readPragma } from '../../../node/sqlite';
import { temporaryFolder } from '../../agent/testing/temporaryFolder';
import type { IndexBatch } from '../batch';
import { DISK_FULL, INDEX_DAMAGED, type IndexCalls } from './calls';
import { IndexFile } from './IndexFile';
import { explained, openIndexFiles } from './indexFiles';

let files: IndexCalls;
let path: string;
beforeEach(() => {
  files = openIndexFiles();
  path = join(temporaryFolder(), 'index', 'House.sqlite');
});
afterEach(() => files.closeAll());

const apply = (...batches: IndexBatch[]) => files.apply(path, { batches });
const rows = (sql: string, ...params: unknown[]) => files.query(path, { sql, params, maxRows: 500 }).rows;
const wall = (id: string, fields: object = {}) => ({ id, kind: 'element', class: 'Wall', ...fields });

test('an entity is found by text, bounding box, properties and relations', () => {
  const result = files.apply(path, {
    batches: [
      {
        domain: 'elements',
        subjects: ['W1'],
        entities: [wall('W1', { name: 'Außenwand Süd', level: 'story:0', extra: { drawIndex: 3 } })],
        prop_keys: [{ key: 'fire', name: 'Fire rating', group: 'Safety', shared: true }],
        props: [
          ['W1', 'fire', null, 'Élevée', null, 0],
          ['W1', 'width', 0.3, '300 mm', null, 1],
          ['W1', 'made_of', null, 'Beton', 'mat:1', 0],
        ],
        geometry: [
          { id: 'W1', bbox: [0, 1, 2, 10, 11, 12], loc: { kind: 'point', rotation: 0.5 }, length: 10 },
          // The R-tree would refuse a box whose minimum is larger than its maximum.
          { id: 'W2', bbox: [5, 5, 5, 1, 1, 1], elevation: 2 },
        ],
        relations: [['D1', 'hosted_by', 'W1', null]],
        ports: [{ id: 'P1', port: 1, origin: [1, 2, 3], connected: false }],
      },
    ],
    change: {
      revision: 'r1',
      source: 'archicad',
      added: 6000,
      modified: 0,
      deleted: 0,
      ids: Array(6000).fill('W1'),
    },
  });
  expect(result).toEqual({ seq: 1, entities: 1, props: 3, deleted: 0 });

  const found = 'SELECT e.native_id FROM search s JOIN entities e ON e.eid = s.rowid WHERE search MATCH ?';
  expect(rows(found, 'aussenwand OR elevee')).toEqual([['W1']]);
  expect(rows(found, 'beton')).toEqual([]);
  expect(rows('SELECT minx, maxx, miny, maxy, minz, maxz FROM bbox_rtree')).toEqual([[0, 10, 1, 11, 2, 12]]);
  expect(rows('SELECT rotation, loc_kind, length FROM geometry WHERE minx = 0')).toEqual([
    [0.5, 'point', 10],
  ]);
  expect(rows('SELECT name, grp, shared FROM prop_keys ORDER BY kid')).toEqual([
    ['Fire rating', 'Safety', 1],
    ['width', null, 0],
    ['made_of', null, 0],
  ]);
  expect(rows('SELECT port, oy, connected FROM ports')).toEqual([['1', 2, 0]]);
  // Entities that other rows only refer to get a placeholder.
  expect(
    rows("SELECT native_id FROM entities WHERE kind = 'other' AND class IS NULL ORDER BY native_id"),
  ).toEqual([['D1'], ['P1'], ['W2']]);
  expect(rows('SELECT seq, added, json_array_length(ids) FROM changes')).toEqual([[1, 6000, 5000]]);
});

describe('the earlier rows of an entity', () => {
  const relationsAndProps = () => [
    rows('SELECT to_ref FROM relations ORDER BY to_ref').flat(),
    rows('SELECT text FROM props ORDER BY text').flat(),
    rows('SELECT role FROM shapes').flat(),
    rows('SELECT body FROM search').flat(),
  ];
  beforeEach(() => {
    apply(
      {
        domain: 'elements',
        subjects: ['W1'],
        entities: [wall('W1')],
        props: [['W1', 'a', null, 'old', null, 0]],
        relations: [['W1', 'joined_with', 'by elements', null]],
        shapes: [{ id: 'W1', role: 'footprint', loop: 0, points: [[0, 0, 0]] }],
      },
      { domain: 'relations', subjects: ['W1'], relations: [['W1', 'has_part', 'by relations', null]] },
    );
  });

  test.each([
    [
      'are kept when a batch of another domain names the entity',
      { domain: 'spatial', subjects: ['W1'] },
      [['by elements', 'by relations'], ['old'], ['footprint'], ['old']],
    ],
    [
      'are replaced by a batch of the same domain',
      { domain: 'elements', subjects: ['W1'], entities: [wall('W1')] },
      [['by relations'], [], [], ['']],
    ],
    [
      'are all replaced by a full batch',
      { domain: 'elements', full: true, subjects: ['W1'], entities: [wall('W1')] },
      [[], [], [], ['']],
    ],
    ['are deleted with the entity', { domain: 'elements', deleted: ['W1', 'unknown'] }, [[], [], [], []]],
  ] satisfies [string, IndexBatch, unknown][])('%s', (_name, batch, left) => {
    apply(batch);
    expect(relationsAndProps()).toEqual(left);
  });
});

test('a failed batch changes nothing', () => {
  apply({ domain: 'elements', entities: [wall('W1')] });
  const broken = { ...wall('W3'), kind: null as unknown as string };
  expect(() => apply({ domain: 'elements', deleted: ['W1'], entities: [wall('W2'), broken] })).toThrow(
    'NOT NULL',
  );
  expect(files.meta(path)).toEqual({ seq: 1 });
  expect(rows('SELECT native_id FROM entities')).toEqual([['W1']]);

  apply({ domain: 'elements', entities: [wall('W2')], props: [['W2', 'a', 1, null, null, 0]] });
  expect(rows('SELECT native_id FROM entities JOIN props USING (eid)')).toEqual([['W2']]);
});

test('the issues of a domain are replaced together', () => {
  const issue = { key: 'overlap', text: 'Walls overlap.', ids: ['W1', 'W2'], extra_ids: ['W2', 'W3'] };
  apply({ domain: 'health', issues: [issue] }, { domain: 'health' });
  expect(rows('SELECT ref, extra FROM issue_refs')).toEqual([
    ['W1', 0],
    ['W2', 0],
    ['W3', 1],
  ]);
  apply({ domain: 'health', issues: [] });
  expect(rows('SELECT ref FROM issue_refs UNION SELECT text FROM issues')).toEqual([]);
});

test('a query cannot write, reports further rows, and accepts a number as an id', () => {
  expect(() => rows('SELECT 1')).toThrow('index file not found');
  expect(existsSync(path)).toBe(false);
  apply({ domain: 'elements', entities: [wall('12'), wall('13')] });
  const read = (sql: string, maxRows: number) => files.query(path, { sql, params: [], maxRows });
  expect(read('SELECT native_id AS id FROM entities', 2)).toEqual({
    columns: ['id'],
    rows: [['12'], ['13']],
    truncated: false,
  });
  expect(read('SELECT native_id FROM entities', 0)).toMatchObject({ rows: [['12']], truncated: true });
  expect(read('SELECT eid, kind FROM entities WHERE 0', 5).columns).toEqual(['eid', 'kind']);
  expect(rows('SELECT native_id FROM entities WHERE native_id = ?', 12)).toEqual([['12']]);
  for (const sql of ['DELETE FROM entities', 'DELETE FROM entities RETURNING eid']) {
    expect(() => rows(sql)).toThrow('attempt to write a readonly database');
  }
});

test.each([
  ['Übergang', '%über%'],
  ['TÜR 1', 'tür%'],
  ['Fenstertür'.normalize('NFD'), '%TÜR'],
  ['AUSSENWAND', '%außen%'],
  ['Außenwand', 'AUSSEN%'],
  ['Кухня', '%КУХ%'],
  ['İstanbul', 'istanbul'],
  ['KAPI', '%kapı%'],
  ['Kapı', '%KAPI%'],
  ['100% Öl (a_b)', '%100!% öl (a!_b)%'],
])('%s is found by the pattern %s', (name, pattern) => {
  apply({
    domain: 'elements',
    entities: [wall('1', { name }), wall('2', { name: 'Ofen 100 axb' }), wall('3')],
  });
  const found = 'SELECT native_id FROM entities WHERE name LIKE';
  expect(rows(`${found} ? ESCAPE '!'`, pattern)).toEqual([['1']]);
  if (!pattern.includes('!')) expect(rows(`${found} '${pattern}'`)).toEqual([['1']]);
  expect(rows(`${found} '%o_en%'`)).toEqual([['2']]);
  expect(rows('SELECT lower(?)', 'İÜ')).toEqual([['iü']]);
});

test('a pattern with several gaps is quickly compared with a long text', () => {
  apply({ domain: 'elements', entities: [wall('1')] });
  const text = 'ü'.repeat(4000) + 'i'.repeat(4000);
  expect(rows("SELECT ? LIKE '%ü%i%x%'", text)).toEqual([[0]]);
});

test.each([
  ['SELECT ?', []],
  ['SELECT :name', []],
  ['SELECT ?, ?', [1]],
  ['SELECT ?', [1, 2]],
])('%s is refused with %j as its values', (sql, params) => {
  files.open(path);
  expect(() => rows(sql, ...params)).toThrow('one value for each ?');
});

test('integers that JavaScript can’t represent are rounded', () => {
  files.open(path);
  expect(rows('SELECT 9007199254740993')).toEqual([[9007199254740992]]);
});

test('a write waits for a program that has locked the file', async () => {
  files.open(path);
  const program = `
    const { parentPort, workerData } = require('node:worker_threads');
    const database = new (require('node:sqlite').DatabaseSync)(workerData);
    database.exec('BEGIN IMMEDIATE');
    parentPort.postMessage('locked');
    setTimeout(() => database.close(), 200);`;
  const other = new Worker(program, { eval: true, workerData: path });
  await once(other, 'message');
  expect(apply({ domain: 'elements' }).seq).toBe(1);
  await once(other, 'exit');
});

test('an index of a newer version is replaced by an empty one', () => {
  apply({ domain: 'elements', entities: [wall('W1')] });
  files.closeAll();
  const newer = new DatabaseSync(path);
  newer.exec('PRAGMA user_version = 99');
  newer.close();
  expect(files.open(path)).toEqual({});
  expect(rows('SELECT * FROM entities')).toEqual([]);
});

describe('reports in plain words', () => {
  const many: IndexBatch = {
    domain: 'elements',
    entities: Array.from({ length: 5000 }, (_, index) => wall(`W${index}`, { name: 'Wall' })),
  };

  test.each([
    ['the file is no database', 0],
    ['the middle of the file is overwritten', 4096 * 3],
  ])('that an index is damaged: %s', (_name, from) => {
    apply(many);
    files.closeAll();
    const file = openSync(path, 'r+');
    writeSync(file, Buffer.alloc(statSync(path).size - from, 'x'), 0, null, from);
    closeSync(file);
    expect(() => {
      files.open(path);
      apply(many);
    }).toThrow(INDEX_DAMAGED);
    files.drop(path);
    expect(apply(many).seq).toBe(1);
  });

  test('that the disk is full, and keeps the existing rows', () => {
    const file = new IndexFile(path);
    file.apply({ batches: [{ domain: 'elements', entities: [wall('W1')] }] });
    const pages = Number(readPragma(file.connection, 'page_count'));
    file.connection.exec(`PRAGMA max_page_count = ${pages + 10}`);
    expect(() => explained(() => file.apply({ batches: [many] }))).toThrow(DISK_FULL);
    expect(file.meta()).toEqual({ seq: 1 });
    file.close();
    expect(rows('SELECT native_id FROM entities')).toEqual([['W1']]);
  });
});
