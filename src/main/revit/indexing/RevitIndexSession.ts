import { textOr } from '../../../shared/read';
import type { IndexBatch } from '../../modelIndex/batch';
import type { IndexDomain } from '../../modelIndex/schema';
import type {
  DocVersion,
  IndexChangeList,
  IndexFingerprint,
  IndexIdsResult,
  IndexNeighbours,
  IndexPage,
  IndexRevision,
  IndexSession,
  IndexSessionInfo,
} from '../../modelIndex/session';
import { type RevitBridge, revitRequest, withRevitLock } from '../bridge';

const MAX_IDS = 1000;
const READ_MS = 180_000;
const VERSION_MS = 30_000;
const SINCE_MS = 60_000;
const REVISION_MS = 5000;
const CHANGES_MS = 30_000;
const CLOSE_MS = 60_000;

type Fields = Readonly<Record<string, unknown>>;

/**
 * Tells Revit which document is meant. Documents opened in the background have no path of their own, so their
 * serial is used.
 */
export type RevitSelector =
  | { readonly path: string; readonly serial?: undefined }
  | { readonly serial: number | string; readonly path?: undefined };

/** Reads a model from a running Revit. The extension responds with records in the format of the index. */
export class RevitIndexSession implements IndexSession {
  readonly app = 'revit';
  readonly background: boolean;

  constructor(
    readonly file: string,
    private readonly port: number,
    private readonly document: RevitSelector,
    private readonly bridge: Pick<RevitBridge, 'revitAgentBusy' | 'inRevit' | 'revitPost'>,
  ) {
    this.background = document.serial !== undefined;
  }

  info(): Promise<IndexSessionInfo> {
    return this.#post('info', {}, READ_MS);
  }

  version(): Promise<IndexRevision & { readonly doc_version: DocVersion }> {
    return this.#post('version', {}, VERSION_MS);
  }

  changedSince(guid: string): ReturnType<IndexSession['changedSince']> {
    return this.#post('changed_since', { guid }, SINCE_MS);
  }

  page(domain: IndexDomain, cursor: string | null): Promise<IndexPage> {
    return this.#post('page', { domain, cursor, limit: 500, budget_ms: 1000 }, READ_MS);
  }

  fingerprint(cursor: string | null): Promise<IndexFingerprint> {
    return this.#post('fingerprint', { cursor, limit: 20_000, budget_ms: 1000 }, READ_MS);
  }

  async ids(ids: readonly string[]): Promise<IndexIdsResult> {
    const batches: IndexBatch[] = [];
    let from = 0;
    for (;;) {
      const batchIds = ids.slice(from, from + MAX_IDS);
      const result: IndexIdsResult = await this.#post('ids', { ids: batchIds }, READ_MS);
      batches.push(...result.batches);
      from += MAX_IDS;
      if (from >= ids.length) return { ...result, batches };
    }
  }

  async revision(): Promise<IndexRevision> {
    const options = { query: this.#query(), timeoutMs: REVISION_MS };
    // Sent without the lock, because the index asks every few seconds and must not wait behind an export.
    const reply = await revitRequest(this.port, 'GET', 'revision', options);
    const { revision, counter, session } = reply;
    const { serial } = Object(reply.document) as { readonly serial?: unknown };
    return {
      revision: String(revision ?? ''),
      counter: typeof counter === 'number' ? counter : null,
      session: textOr(session, null),
      serial: serial === undefined || serial === null ? null : String(serial),
    };
  }

  async changes(counter: number, session: string | null): Promise<IndexChangeList> {
    const query = { ...this.#query(), since: String(counter), ...(session !== null && { session }) };
    const options = { query, timeoutMs: CHANGES_MS };
    return as(await this.#withLock((port) => revitRequest(port, 'GET', 'index/changes', options)));
  }

  async busy(): Promise<boolean> {
    return !this.background && (await this.bridge.revitAgentBusy(this.file));
  }

  /** Closes a model that was opened in the background. Revit keeps it open if the user has opened it meanwhile. */
  async close(): Promise<void> {
    const { port, document, bridge } = this;
    if (document.serial === undefined) return;
    const body = { document, serial: document.serial };
    await withRevitLock(port, () => bridge.revitPost(port, 'index/close', body, CLOSE_MS));
  }

  readonly neighbours: IndexNeighbours = {
    causes: new Set(['OST_Walls', 'OST_Rooms']),
    affected: new Set(['OST_Walls', 'OST_Rooms', 'OST_Doors', 'OST_Windows']),
  };

  #query(): Fields {
    return { document: this.document.serial ?? this.document.path };
  }

  async #post<Reply>(route: string, fields: Fields, timeoutMs: number): Promise<Reply> {
    const options = { body: { document: this.document, ...fields }, timeoutMs };
    return as(await this.#withLock((port) => revitRequest(port, 'POST', `index/${route}`, options)));
  }

  /**
   * Sends a request while holding the lock of its Revit. A document that was opened in the background belongs
   * to this session alone, so it doesn't have to be found first.
   */
  #withLock<Reply>(ask: (port: number) => Promise<Reply>): Promise<Reply> {
    const { port, document, bridge } = this;
    const doing = 'reading the model for its index';
    if (document.path === undefined) return withRevitLock(port, () => ask(port), 'normal', doing);
    return bridge.inRevit(document.path, (holder) => ask(holder.port), 'normal', doing);
  }
}

/**
 * Casts without a check: the extension produces these records for the index, and writing them to its tables
 * fails if they don't fit.
 */
const as = <Reply>(reply: Fields): Reply => reply as unknown as Reply;
