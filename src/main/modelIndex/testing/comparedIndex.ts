import { join } from 'node:path';
import { expect, vi } from 'vitest';
import { temporaryFolder } from '../../agent/testing/temporaryFolder';
import { onTestEnd } from '../../cad/testing/onTestEnd';
import { buildModelIndex } from '../buildModelIndex';
import type { IndexAdapter, IndexSession } from '../session';
import type { IndexStore } from '../store/IndexStore';
import { syncModelIndex } from '../syncModelIndex';
import { storeInProcess } from './storeInProcess';

/** Queries for everything that an answer could show. Row numbers and versions are left out. */
const CONTENT: Readonly<Record<string, string>> = {
  entities: `SELECT native_id, unique_id, ifc_guid, kind, category, class, name, type_ref, level_ref, parent_ref,
    owner_view_ref, group_ref, phase_created_ref, phase_demolished_ref, workset_ref, design_option_ref, flags, extra
    FROM entities WHERE kind != 'other' OR class IS NOT NULL`,
  props: `SELECT e.native_id, k.key, k.name, k.grp, k.unit, p.num, p.text, p.ref, p.ro
    FROM props p JOIN entities e USING (eid) JOIN prop_keys k USING (kid)`,
  geometry: `SELECT e.native_id, minx, miny, minz, maxx, maxy, maxz, loc, rotation, length, area, volume, elevation,
    eid IN (SELECT eid FROM bbox_rtree) FROM geometry JOIN entities e USING (eid)`,
  shapes: 'SELECT e.native_id, s.domain, role, loop, points, edges FROM shapes s JOIN entities e USING (eid)',
  ports: `SELECT e.native_id, port, w, h, d, ox, oy, oz, dx, dy, dz, flow, system, connected
    FROM ports JOIN entities e USING (eid)`,
  port_links: 'SELECT e.native_id, port, other_ref, other_port FROM port_links JOIN entities e USING (eid)',
  relations: `SELECT e.native_id, rel, to_ref, r.domain, data FROM relations r JOIN entities e ON e.eid = r.from_eid`,
  materials: 'SELECT e.native_id, material_ref, area, volume FROM materials JOIN entities e USING (eid)',
  layers: 'SELECT e.native_id, idx, function, material_ref, width FROM layers JOIN entities e USING (eid)',
  cells: 'SELECT e.native_id, section, row, col, text FROM cells JOIN entities e USING (eid)',
  issues: 'SELECT key, text, ref, extra FROM issues JOIN issue_refs USING (iid)',
  search: 'SELECT e.native_id, s.name, body FROM search s JOIN entities e ON e.eid = s.rowid',
  meta: "SELECT key, value FROM meta WHERE key IN ('units', 'unit_scale_m', 'tolerance', 'path')",
};

async function contentOf(store: IndexStore, file: string): Promise<readonly string[]> {
  const lines: string[] = [];
  for (const [table, sql] of Object.entries(CONTENT)) {
    const { rows } = await store.query(file, { sql, maxRows: 1_000_000 });
    lines.push(...rows.map((row) => `${table} ${JSON.stringify(row)}`));
  }
  return lines.sort();
}

function difference(found: readonly string[], expected: readonly string[]): readonly string[] {
  const left = new Set(found);
  const right = new Set(expected);
  return [
    ...found.filter((line) => !right.has(line)).map((line) => `wrong: ${line}`),
    ...expected.filter((line) => !left.has(line)).map((line) => `missing: ${line}`),
  ];
}

/**
 * Creates two indexes of a model: one follows each change, and one is only updated after the app was closed
 * during the change. `check` updates both and compares them with an index that is read again from the start.
 */
export async function comparedIndex(adapter: IndexAdapter, path: string) {
  const connect = async (): Promise<IndexSession> => {
    const result = await adapter.connect(path, {
      allowLaunch: false,
      allowBackground: false,
      report: () => {},
    });
    if (!result.ok) throw new Error(result.error);
    return result.session;
  };
  const folder = temporaryFolder();
  const store = storeInProcess();
  onTestEnd(() => store.stop());
  let count = 0;
  const build = async (session: IndexSession) => {
    count += 1;
    const file = join(folder, `${count}.sqlite`);
    await buildModelIndex(store, file, session, () => {}, new AbortController().signal);
    await syncModelIndex(store, file, session);
    return file;
  };
  let session = await connect();
  const followed = await build(session);
  const reopened = await build(await connect());

  /** Connects again after the program has closed the model or the file has been saved, as the app does. */
  const update = () =>
    vi.waitFor(
      async () => {
        await session.revision(true).catch(async () => {
          session = await connect();
          await session.revision(true);
        });
        await syncModelIndex(store, followed, session);
      },
      { timeout: 10_000 },
    );
  return {
    async check(change: string) {
      await update();
      await store.setMeta(reopened, { revision: 'another', revision_counter: null, doc_version: null });
      await syncModelIndex(store, reopened, await connect());
      const fresh = await build(await connect());
      const expected = await contentOf(store, fresh);
      const isWrong = {
        followed: difference(await contentOf(store, followed), expected),
        reopened: difference(await contentOf(store, reopened), expected),
      };
      await store.drop(fresh);
      expect.soft(isWrong, change).toEqual({ followed: [], reopened: [] });
    },
  };
}
