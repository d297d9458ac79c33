import { setTimeout as wait } from 'node:timers/promises';
import { isRecord } from '../../shared/isRecord';
import { IssuePages } from './IssuePages';
import { INDEX_DOMAINS, type IndexDomain, INDEX_META_KEYS as KEYS } from './schema';
import type { IndexRevision, IndexSession, IndexSessionInfo } from './session';
import type { IndexMeta } from './store/calls';
import type { IndexStore } from './store/IndexStore';

const BUSY_WAIT_MS = 2000;
const DONE = 'done';

export interface BuildProgress {
  readonly domain: IndexDomain;
  readonly stage: string | null;
  /** Number of entities read in all domains. */
  readonly done: number;
  readonly total: number;
}

/** Revision of the model when its build began. */
export type BuildStart = Pick<IndexRevision, 'revision' | 'counter' | 'session'>;

/**
 * Reads a whole model into its index, page by page. An interrupted build continues where it stopped. The
 * index has the state from the start of the build, so a sync must follow.
 */
export async function buildModelIndex(
  store: Pick<IndexStore, 'open' | 'setMeta' | 'apply'>,
  file: string,
  session: IndexSession,
  report: (progress: BuildProgress) => void,
  signal: AbortSignal,
): Promise<BuildStart> {
  const meta = await store.open(file);
  const info = await session.info();
  const { start, cursors } = storedBuild(meta) ?? (await beginBuild(store, file, session, info));
  const coverage: Record<string, unknown> = isRecord(meta.coverage) ? { ...meta.coverage } : {};
  const domains = INDEX_DOMAINS.filter((domain) => info.domains.includes(domain));
  const countOf = (domain: IndexDomain) => info.counts[domain] ?? 0;
  const total = domains.reduce((sum, domain) => sum + countOf(domain), 0);
  let doneBefore = domains
    .filter((domain) => cursors[domain] === DONE)
    .reduce((sum, domain) => sum + countOf(domain), 0);
  let hasMoved = info.revision !== start.revision;

  for (const domain of domains) {
    if (cursors[domain] === DONE) continue;
    const issues = domain === 'health' ? new IssuePages() : null;
    // A page of issues replaces all earlier ones, so issues are always read from the first page.
    let cursor = issues ? null : (cursors[domain] ?? null);
    do {
      await untilFree(session, signal);
      const page = await session.page(domain, cursor);
      hasMoved ||= page.revision !== start.revision;
      cursor = page.next_cursor;
      cursors[domain] = cursor ?? DONE;
      coverage[domain] = { done: page.progress.done, total: page.progress.total };
      const isUsable = domain === 'catalog' && cursor === null;
      await store.apply(file, {
        batches: [issues ? issues.withEarlier(page.batch) : page.batch],
        meta: {
          [KEYS.build]: cursors,
          [KEYS.coverage]: coverage,
          ...(isUsable ? { [KEYS.usable]: true } : {}),
        },
      });
      const stage = page.progress.stage ?? null;
      report({ domain, stage, done: doneBefore + page.progress.done, total });
    } while (cursor !== null);
    doneBefore += countOf(domain);
  }

  await store.setMeta(file, {
    [KEYS.complete]: true,
    [KEYS.usable]: true,
    [KEYS.revision]: start.revision,
    // Cursors count from the start, so a deletion during the build moves unread elements to pages that were
    // already read. No change set lists those. Without a counter, the sync compares everything.
    [KEYS.counter]: hasMoved ? null : start.counter,
    [KEYS.session]: start.session,
    ...(info.document.serial ? { [KEYS.serial]: info.document.serial } : {}),
    [KEYS.builtAt]: new Date().toISOString(),
    [BUILD_START]: null,
  });
  return start;
}

const BUILD_START = 'build_start';

type Cursors = Record<string, string>;

/** Returns null if there is no interrupted build. */
function storedBuild(meta: IndexMeta): { readonly start: BuildStart; readonly cursors: Cursors } | null {
  const start = meta[BUILD_START];
  if (meta[KEYS.complete] === true || !isRecord(start)) return null;
  // The casts are safe, because only `beginBuild` and `buildModelIndex` write these values.
  const cursors = isRecord(meta[KEYS.build]) ? { ...(meta[KEYS.build] as Cursors) } : {};
  return { start: start as unknown as BuildStart, cursors };
}

async function beginBuild(
  store: Pick<IndexStore, 'setMeta'>,
  file: string,
  session: IndexSession,
  info: IndexSessionInfo,
): Promise<{ readonly start: BuildStart; readonly cursors: Cursors }> {
  const start = { revision: info.revision, counter: info.counter, session: info.session };
  await store.setMeta(file, {
    [BUILD_START]: start,
    [KEYS.build]: {},
    [KEYS.complete]: false,
    [KEYS.app]: session.app,
    [KEYS.path]: session.file,
    [KEYS.adapterVersion]: info.adapter_version,
    [KEYS.serial]: info.document.serial,
  });
  return { start, cursors: {} };
}

/** Waits while the agent works in the document. */
async function untilFree(session: IndexSession, signal: AbortSignal): Promise<void> {
  for (;;) {
    if (signal.aborted) throw new Error('cancelled');
    if (!(await session.busy())) return;
    // An abort ends the wait early. The next round then throws.
    await wait(BUSY_WAIT_MS, undefined, { signal }).catch(() => {});
  }
}
