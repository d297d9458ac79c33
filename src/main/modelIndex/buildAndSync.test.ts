import { join } from 'node:path';
import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest';
import { temporaryFolder } from '../agent/testing/temporaryFolder';
import { type BuildProgress, buildModelIndex } from './buildModelIndex';
import type { IndexSession } from './session';
import type { IndexStore } from './store/IndexStore';
import { mergeChangeSets, syncModelIndex } from './syncModelIndex';
import { MemoryModel } from './testing/MemoryModel';
import { storeInProcess } from './testing/storeInProcess';

let store: IndexStore;
let file: string;
let model: MemoryModel;
beforeEach(() => {
  store = storeInProcess();
  file = join(temporaryFolder(), 'House.sqlite');
  model = new MemoryModel(['A', 'B', 'C', 'D', 'E'].map((id) => ({ id, name: `Wall ${id}` })));
});
afterEach(() => store.stop());

const build = (session: IndexSession = model.session(), signal = new AbortController().signal) => {
  const reports: BuildProgress[] = [];
  const built = buildModelIndex(store, file, session, (progress) => reports.push(progress), signal);
  return { built, reports };
};
const sync = (session = model.session()) => syncModelIndex(store, file, session, 'test');
const namesInIndex = async () => {
  const sql = "SELECT native_id || ' ' || name FROM entities WHERE kind = 'element' ORDER BY native_id";
  return (await store.query(file, { sql })).rows.flat();
};
const changes = async () =>
  (await store.query(file, { sql: 'SELECT source, added, deleted, ids FROM changes ORDER BY seq' })).rows;

describe('a build', () => {
  test('reads the domains in order, and is usable once the catalogue has been read', async () => {
    const session = model.session();
    let usableAt = '';
    const page: IndexSession['page'] = async (domain, cursor) => {
      if (usableAt === '' && (await store.meta(file)).usable === true) usableAt = domain;
      return session.page(domain, cursor);
    };
    const { built, reports } = build({ ...session, page });
    expect(await built).toEqual({ revision: 's1.0', counter: 0, session: 's1' });
    expect(reports.map(({ domain, done }) => `${domain} ${done}`)).toEqual([
      'document 1',
      'catalog 2',
      'elements 4',
      'elements 6',
      'elements 7',
      'health 8',
    ]);
    expect(usableAt).toBe('elements');
    expect(await namesInIndex()).toHaveLength(5);
    expect(await store.meta(file)).toMatchObject({
      app: 'archicad',
      complete: true,
      revision: 's1.0',
      units: 'm',
      build_start: null,
      coverage: { elements: { done: 5, total: 5 } },
    });
  });

  test('continues after an interruption, and leaves elements that moved meanwhile to the sync', async () => {
    const session = model.session();
    const cut = build({
      ...session,
      page: async (domain, cursor) => {
        if (cursor === '2') throw new Error('Archicad has gone.');
        return session.page(domain, cursor);
      },
    });
    await expect(cut.built).rejects.toThrow('Archicad has gone.');
    // C moves to the first page, which has already been read.
    model.delete('A');
    const asked: unknown[] = [];
    const again = build({
      ...session,
      page: (domain, cursor) => {
        asked.push([domain, cursor]);
        return session.page(domain, cursor);
      },
    });
    expect(await again.built).toMatchObject({ revision: 's1.0' });
    expect(asked[0]).toEqual(['elements', '2']);
    expect(again.reports[0]?.done).toBe(6);
    expect(await namesInIndex()).not.toContain('C Wall C');

    expect(await sync()).toMatchObject({ reconciled: true, deleted: 1 });
    expect(await namesInIndex()).toEqual(['B Wall B', 'C Wall C', 'D Wall D', 'E Wall E']);
  });

  test('waits while the agent works in the document, and can then be cancelled', async () => {
    const cancel = new AbortController();
    const page = vi.fn(model.session().page);
    const { built } = build({ ...model.session(), page, busy: async () => true }, cancel.signal);
    setTimeout(() => cancel.abort(), 50);
    await expect(built).rejects.toThrow('cancelled');
    expect(page).not.toHaveBeenCalled();
  });

  test('keeps the issues of all pages', async () => {
    const session = model.session();
    const { built } = build({
      ...session,
      page: async (domain, cursor) => {
        const page = await session.page(domain, cursor);
        if (domain !== 'health') return page;
        const issue = { key: 'overlap', text: cursor ?? 'first' };
        return {
          ...page,
          batch: { domain, issues: [issue] },
          next_cursor: cursor === null ? 'second' : null,
        };
      },
    });
    await built;
    expect((await store.query(file, { sql: 'SELECT text FROM issues' })).rows).toEqual([
      ['first'],
      ['second'],
    ]);
  });
});

describe('a sync', () => {
  beforeEach(async () => {
    await build().built;
    await sync();
  });

  test('reads only elements that the program reports as changed', async () => {
    const session = model.session();
    const ids = vi.fn(session.ids);
    model.change('B', { name: 'New' });
    model.delete('A', 'E');
    model.add({ id: 'E', name: 'Back again' });
    expect(await sync({ ...session, ids })).toEqual({
      revision: 's1.3',
      changed: 2,
      deleted: 1,
      reconciled: false,
    });
    expect(ids).toHaveBeenCalledWith(['B', 'E']);
    expect(await namesInIndex()).toEqual(['B New', 'C Wall C', 'D Wall D', 'E Back again']);
    expect(await changes()).toEqual([['archicad', 2, 1, '["B","E","A"]']]);
    expect(await store.meta(file)).toMatchObject({ revision: 's1.3', revision_counter: 3, dirty: true });

    const { seq } = await store.meta(file);
    await sync();
    expect(await store.meta(file)).toMatchObject({ seq });
  });

  test('compares everything after the document was reopened, and keeps the entity of the document', async () => {
    model.change('B', { name: 'New' });
    model.delete('A');
    model.reopen();
    expect(await sync()).toEqual({ revision: 's2.0', changed: 1, deleted: 1, reconciled: true });
    expect(await namesInIndex()).toEqual(['B New', 'C Wall C', 'D Wall D', 'E Wall E']);
    const document = await store.query(file, { sql: "SELECT name FROM entities WHERE native_id = 'doc'" });
    expect(document.rows).toEqual([['House']]);
  });

  test('reads nothing if the document was reopened as it had been saved', async () => {
    model.change('B', { name: 'New' });
    await sync();
    model.save();
    await sync();
    model.reopen();
    expect(await sync()).toMatchObject({ revision: 's2.0', changed: 0, unchanged: true });

    // Reopening discards the unsaved change, although the saved version is the same.
    model.change('C', { name: 'Not saved' });
    await sync();
    model.reopen();
    expect(await sync()).toMatchObject({ reconciled: true });
    expect((await sync()).unchanged).toBeUndefined();
  });

  test('marks the index as dirty if the document was saved after the sync', async () => {
    const session = model.session();
    const version: IndexSession['version'] = async () => {
      model.change('B', { name: 'Late' });
      model.save();
      return session.version();
    };
    model.change('A', { name: 'New' });
    await sync({ ...session, version });
    expect(await store.meta(file)).toMatchObject({ revision: 's1.1', dirty: true });
  });
});

test('the last change of an element decides', () => {
  const set = (added: string[], modified: string[], deleted: string[]) => ({ added, modified, deleted });
  expect(mergeChangeSets([set(['A', 'B'], [], []), set([], ['C'], ['A']), set(['D'], [], ['D'])])).toEqual({
    touched: ['B', 'C'],
    gone: ['A', 'D'],
  });
  expect(mergeChangeSets([set([], [], ['A']), set(['A'], [], [])])).toEqual({ touched: ['A'], gone: [] });
});
