import { extname } from 'node:path';
import type { IndexBatch } from '../batch';
import type { IndexApp, IndexDomain } from '../schema';
import type { IndexAdapter, IndexChangeSet, IndexRevision, IndexSession } from '../session';

export interface MemoryElement {
  readonly id: string;
  readonly name?: string;
  readonly category?: string;
  readonly level?: string;
  readonly props?: Readonly<Record<string, string | number>>;
  /** Bounding box: the three minimum values, then the three maximum values. */
  readonly box?: readonly number[];
}

interface Kept {
  readonly element: MemoryElement;
  readonly version: string;
}

interface MemoryOptions {
  readonly app?: IndexApp;
  readonly file?: string;
  readonly pageSize?: number;
}

const DOMAINS: readonly IndexDomain[] = ['document', 'catalog', 'elements', 'health'];

/**
 * A model in memory for tests. Its sessions reflect every change at once. A test can override parts of a
 * session: `{ ...model.session(), busy: async () => true }`.
 */
export class MemoryModel {
  readonly app: IndexApp;
  readonly file: string;
  /**
   * Whether the model is open. While it is closed, connecting fails and existing sessions don't return a
   * revision.
   */
  isOpen = true;
  readonly #pageSize: number;
  readonly #elements = new Map<string, Kept>();
  #sets: IndexChangeSet[] = [];
  #counter = 0;
  #stamp = 0;
  #openings = 1;
  #saves = 1;
  #modified = false;

  constructor(elements: readonly MemoryElement[] = [], options: MemoryOptions = {}) {
    this.app = options.app ?? 'archicad';
    this.file = options.file ?? '/models/House.pln';
    this.#pageSize = options.pageSize ?? 2;
    for (const element of elements) this.#keep(element);
  }

  get revision(): IndexRevision {
    const session = `s${this.#openings}`;
    const revision = `${session}.${this.#counter}`;
    return { revision, counter: this.#counter, session, serial: String(this.#openings) };
  }

  add(...elements: readonly MemoryElement[]): void {
    for (const element of elements) this.#keep(element);
    this.#note({ added: elements.map(({ id }) => id) });
  }

  change(id: string, fields: Partial<MemoryElement>): void {
    this.#keep({ ...this.#elements.get(id)?.element, ...fields, id });
    this.#note({ modified: [id] });
  }

  delete(...ids: readonly string[]): void {
    for (const id of ids) this.#elements.delete(id);
    this.#note({ deleted: ids });
  }

  save(): void {
    this.#saves += 1;
    this.#modified = false;
  }

  /** Opens the model again, which clears the history of its changes. */
  reopen(): void {
    this.#openings += 1;
    this.#counter = 0;
    this.#sets = [];
  }

  session(): IndexSession {
    const docVersion = () => ({
      guid: `v${this.#saves}`,
      saves: this.#saves,
      modified: this.#modified,
    });
    const elements = () => [...this.#elements.values()];
    return {
      app: this.app,
      file: this.file,
      background: false,
      info: async () => ({
        ...this.revision,
        adapter_version: 1,
        domains: DOMAINS,
        counts: { document: 1, catalog: 1, elements: this.#elements.size, health: 1 },
        document: { serial: String(this.#openings), title: 'House', path: this.file },
        doc_version: docVersion(),
      }),
      page: async (domain, cursor) => {
        const total = domain === 'elements' ? this.#elements.size : 1;
        const from = Number(cursor ?? 0);
        const to = Math.min(from + this.#pageSize, total);
        const batch = domain === 'elements' ? batchOf(elements().slice(from, to)) : SMALL_BATCHES[domain];
        return {
          ...this.revision,
          batch: batch ?? { domain },
          next_cursor: to < total ? String(to) : null,
          progress: { done: to, total, stage: `Reading ${domain}` },
        };
      },
      busy: async () => false,
      revision: async () => {
        if (!this.isOpen) throw new Error('The model is no longer open.');
        return this.revision;
      },
      version: async () => ({ ...this.revision, doc_version: docVersion() }),
      changes: async (counter, session) => ({
        ...this.revision,
        complete: session === this.revision.session,
        sets: this.#sets.filter((set) => set.counter > counter),
      }),
      changedSince: async () => ({ supported: false }),
      ids: async (ids) => {
        const found = ids.flatMap((id) => this.#elements.get(id) ?? []);
        const deleted = ids.filter((id) => !this.#elements.has(id));
        return { ...this.revision, batches: [{ ...batchOf(found), full: true, deleted }] };
      },
      fingerprint: async () => ({
        ...this.revision,
        rows: elements().map(({ element, version }) => [element.id, version] as const),
        next_cursor: null,
        progress: { done: this.#elements.size, total: this.#elements.size },
        doc_version: docVersion(),
      }),
      close: async () => {},
    };
  }

  #keep(element: MemoryElement): void {
    this.#stamp += 1;
    this.#elements.set(element.id, { element, version: String(this.#stamp) });
  }

  #note(ids: Partial<Pick<IndexChangeSet, 'added' | 'modified' | 'deleted'>>): void {
    this.#counter += 1;
    this.#modified = true;
    const { revision, counter } = this.revision;
    const at = new Date(0).toISOString();
    const nothing = { added: [], modified: [], deleted: [] };
    this.#sets.push({ ...nothing, ...ids, counter: counter ?? 0, revision, at, source: this.app });
  }
}

/** Returns an adapter that connects to these models while they are open. */
export function memoryAdapter(
  models: readonly MemoryModel[],
  app: IndexApp,
  extension: string,
): IndexAdapter {
  return {
    app,
    extensions: [extension],
    accepts: (path) => extname(path).toLowerCase() === `.${extension}`,
    isOccupied: () => false,
    async connect(path) {
      const model = models.find(({ file, isOpen }) => file === path && isOpen);
      if (model) return { ok: true, session: model.session() };
      return { ok: false, error: 'The model is not open.', waiting: true };
    },
  };
}

const SMALL_BATCHES: Partial<Record<IndexDomain, IndexBatch>> = {
  document: {
    domain: 'document',
    subjects: ['doc'],
    entities: [{ id: 'doc', kind: 'document', name: 'House' }],
    meta: { units: 'm' },
  },
  catalog: {
    domain: 'catalog',
    subjects: ['story:0', 'story:1'],
    entities: [
      { id: 'story:0', kind: 'level', name: 'Ground floor' },
      { id: 'story:1', kind: 'level', name: 'First floor' },
    ],
  },
  health: { domain: 'health', issues: [] },
};

function batchOf(kept: readonly Kept[]): IndexBatch {
  const elements = kept.map(({ element }) => element);
  return {
    domain: 'elements',
    subjects: elements.map(({ id }) => id),
    entities: kept.map(({ element: { id, name, category = 'Wall', level = 'story:0' }, version }) => ({
      id,
      name,
      category,
      level,
      version,
      kind: 'element',
      class: category,
      unique_id: id,
    })),
    props: elements.flatMap(({ id, props = {} }) =>
      Object.entries(props).map(([key, value]) =>
        typeof value === 'number'
          ? ([id, key, value, String(value), null, 0] as const)
          : ([id, key, null, value, null, 0] as const),
      ),
    ),
    geometry: elements.flatMap(({ id, box }) => (box ? [{ id, bbox: box }] : [])),
  };
}
