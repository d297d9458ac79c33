import { isRecord } from '../../shared/isRecord';
import type { IndexBatch } from './batch';
import { IssuePages } from './IssuePages';
import { readChanged } from './readChanged';
import { type IndexDomain, INDEX_META_KEYS as KEYS } from './schema';
import type { DocVersion, IndexChangeSet, IndexRevision, IndexSession } from './session';
import type { IndexMeta } from './store/calls';
import type { IndexStore } from './store/IndexStore';

const MAX_ELEMENTS = 2_000_000;
/** Number of elements that are read and written at once, which limits the memory that a sync needs. */
const ELEMENTS_AT_ONCE = 2000;
const ALL_VERSIONS_MS = 120_000;

export interface IndexSyncResult {
  /** Revision that the index has now. */
  readonly revision: string;
  /** Number of entities that were read again. */
  readonly changed: number;
  readonly deleted: number;
  /** Whether everything was compared, because no history of the changes was available. */
  readonly reconciled: boolean;
  /** Whether the comparison found the saved document unchanged, so that nothing was read. */
  readonly unchanged?: boolean;
}

type Store = Pick<IndexStore, 'meta' | 'setMeta' | 'apply' | 'query'>;
type Revision = Pick<IndexRevision, 'revision' | 'counter' | 'session'> & { readonly serial?: string | null };

/** Updates an index to the model's current state and reads as little as possible. */
export async function syncModelIndex(
  store: Store,
  file: string,
  session: IndexSession,
  reason = 'sync',
): Promise<IndexSyncResult> {
  const result = await syncByChangeSets(store, file, session, reason);
  await recordDocVersion(store, file, session, result.revision);
  return result;
}

async function syncByChangeSets(
  store: Store,
  file: string,
  session: IndexSession,
  reason: string,
): Promise<IndexSyncResult> {
  const meta = await store.meta(file);
  const now = await session.revision();
  if (now.revision === meta[KEYS.revision]) return untouched(now.revision);

  const { [KEYS.counter]: counter, [KEYS.session]: known, [KEYS.serial]: serial } = meta;
  const isSameDocument = !now.serial || !serial || now.serial === serial;
  if (typeof counter === 'number' && typeof known === 'string' && now.session === known && isSameDocument) {
    const list = await session.changes(counter, known, String(meta[KEYS.revision]));
    if (list.complete && !list.sets.some(({ reopened }) => reopened)) {
      const last = list.sets.at(-1);
      if (!last) return untouched(list.revision);
      const ids = mergeChangeSets(list.sets);
      const sources = new Set(list.sets.map(({ source }) => source || session.app));
      const revision = { revision: last.revision, counter: last.counter, session: list.session };
      await applyIndexChange(store, file, session, ids, revision, [...sources].join('+') || reason);
      return {
        revision: last.revision,
        changed: ids.touched.length,
        deleted: ids.gone.length,
        reconciled: false,
      };
    }
  }
  return reconcileModelIndex(store, file, session);
}

const untouched = (revision: string): IndexSyncResult => ({
  revision,
  changed: 0,
  deleted: 0,
  reconciled: false,
});

export interface ChangedIds {
  readonly touched: readonly string[];
  readonly gone: readonly string[];
}

/**
 * Merges change sets. The last set that names an id decides, because an undo can bring back a deleted
 * element.
 */
export function mergeChangeSets(
  sets: readonly Pick<IndexChangeSet, 'added' | 'modified' | 'deleted'>[],
): ChangedIds {
  const isGone = new Map<string, boolean>();
  for (const { added, modified, deleted } of sets) {
    for (const id of [...added, ...modified]) isGone.set(id, false);
    for (const id of deleted) isGone.set(id, true);
  }
  const idsThatAre = (gone: boolean) => [...isGone].filter(([, its]) => its === gone).map(([id]) => id);
  return { touched: idsThatAre(false), gone: idsThatAre(true) };
}

async function applyIndexChange(
  store: Store,
  file: string,
  session: IndexSession,
  { touched, gone }: ChangedIds,
  revision: Revision,
  source: string,
  catalogue: readonly IndexBatch[] = [],
): Promise<void> {
  const changed = await readChanged(store, file, session, { touched, gone }, catalogue);
  // Written before the changed entities: if the sync is interrupted, the next one finds these elements again.
  for (const ids of slicesOf(changed.dependent)) {
    await store.apply(file, { batches: (await session.ids(ids)).batches });
  }
  const batches = [...changed.batches];
  if (gone.length > 0) batches.push({ domain: 'elements', deleted: gone });
  // Programs return all issues at once. If that fails, the other changes are still applied.
  if (batches.length > 0) batches.push(...(await readIssues(session).catch(() => [])));
  await store.apply(file, {
    batches,
    meta: revisionMeta(revision),
    change: {
      revision: revision.revision,
      source,
      added: touched.length,
      modified: 0,
      deleted: gone.length,
      ids: [...touched, ...gone],
    },
  });
}

const slicesOf = (ids: readonly string[]): readonly (readonly string[])[] =>
  Array.from({ length: Math.ceil(ids.length / ELEMENTS_AT_ONCE) }, (_, index) =>
    ids.slice(index * ELEMENTS_AT_ONCE, (index + 1) * ELEMENTS_AT_ONCE),
  );

async function readIssues(session: IndexSession): Promise<readonly IndexBatch[]> {
  const issues = new IssuePages();
  return (await readDomain(session, 'health')).map((batch) => issues.withEarlier(batch));
}

async function readDomain(session: IndexSession, domain: IndexDomain): Promise<readonly IndexBatch[]> {
  const batches: IndexBatch[] = [];
  let cursor: string | null = null;
  do {
    const page = await session.page(domain, cursor);
    batches.push(page.batch);
    cursor = page.next_cursor;
  } while (cursor !== null);
  return batches;
}

function revisionMeta({ revision, counter, session, serial }: Revision): IndexMeta {
  return {
    [KEYS.revision]: revision,
    [KEYS.counter]: counter,
    [KEYS.session]: session,
    ...(serial ? { [KEYS.serial]: serial } : {}),
  };
}

/** Compares the versions of all elements, for when no history of the changes is available. */
async function reconcileModelIndex(
  store: Store,
  file: string,
  session: IndexSession,
): Promise<IndexSyncResult> {
  const meta = await store.meta(file);
  // Changes from here on are left to the next sync.
  const revision = await session.revision();
  const current = await session.version().then(
    ({ doc_version }) => doc_version,
    () => null,
  );
  // The cast is safe, because only `recordDocVersion` writes this value.
  const stored = isRecord(meta[KEYS.docVersion]) ? (meta[KEYS.docVersion] as unknown as DocVersion) : null;
  const wasDirty = meta[KEYS.dirty] === true;
  if (current?.guid && current.guid === stored?.guid && !wasDirty && current.modified === false) {
    await store.setMeta(file, revisionMeta(revision));
    return { ...untouched(revision.revision), reconciled: true, unchanged: true };
  }

  const listed = new Set<string>();
  if (stored?.guid) {
    const since = await session.changedSince(stored.guid).catch(() => null);
    if (since?.supported)
      for (const id of [...(since.created ?? []), ...(since.modified ?? [])]) listed.add(id);
  }
  // Elements with unsaved changes still have the version of the last save, so those with that version are
  // read again.
  const suspects = new Set([wasDirty && stored?.guid, current?.modified !== false && current?.guid]);

  const versions = await storedVersions(store, file);
  const seen = new Set<string>();
  const touched: string[] = [];
  let cursor: string | null = null;
  do {
    const page = await session.fingerprint(cursor);
    for (const [id, version] of page.rows) {
      seen.add(id);
      const isSame = version !== '' && versions.get(id)?.version === version;
      if (!isSame || listed.has(id) || suspects.has(version)) touched.push(id);
    }
    cursor = page.next_cursor;
  } while (cursor !== null);

  const missing = [...versions].filter(([id, { domain }]) => !seen.has(id) && domain !== 'document');
  // Some programs only list placed elements, so types, levels and views that aren't listed may still exist.
  const catalogue: IndexBatch[] = [];
  for (const domain of new Set(missing.map(([, stored]) => stored.domain))) {
    if (domain !== 'elements') catalogue.push(...(await readDomain(session, domain)));
  }
  for (const { subjects = [] } of catalogue) for (const id of subjects) seen.add(id);
  const gone = missing.flatMap(([id]) => (seen.has(id) ? [] : [id]));
  await applyIndexChange(store, file, session, { touched, gone }, revision, 'reconcile', catalogue);
  return { revision: revision.revision, changed: touched.length, deleted: gone.length, reconciled: true };
}

interface StoredVersion {
  readonly version: string | null;
  readonly domain: IndexDomain;
}

/**
 * Returns the stored versions of all elements. Catalogue entries, which have a colon in their id, are left
 * out.
 */
async function storedVersions(store: Store, file: string): Promise<ReadonlyMap<string, StoredVersion>> {
  const { rows } = await store.query(file, {
    sql: `SELECT native_id, version, domain FROM entities
      WHERE instr(native_id, ':') = 0 AND NOT (kind = 'other' AND class IS NULL)`,
    maxRows: MAX_ELEMENTS,
    timeoutMs: ALL_VERSIONS_MS,
  });
  // The cast is safe, because the schema defines the types of these columns.
  const stored = rows as readonly (readonly [string, string | null, IndexDomain])[];
  return new Map(stored.map(([id, version, domain]) => [id, { version, domain }]));
}

/**
 * Stores which saved state the index has, so that no comparison is needed when the document is next opened.
 * An index that is outdated or has unsaved changes is marked as dirty. Never throws.
 */
export async function recordDocVersion(
  store: Pick<Store, 'setMeta'>,
  file: string,
  session: IndexSession,
  indexed: string | null,
): Promise<void> {
  try {
    const { revision, doc_version } = await session.version();
    const isClean = doc_version.modified === false && revision === indexed;
    await store.setMeta(file, { [KEYS.docVersion]: doc_version, [KEYS.dirty]: !isClean });
  } catch {
    // Without this record, the next sync compares more than necessary.
  }
}
