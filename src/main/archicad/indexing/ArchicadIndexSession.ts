import type { DocumentHolders } from '../../cad/DocumentHolders';
import type { IndexBatch } from '../../modelIndex/batch';
import type { IndexDomain } from '../../modelIndex/schema';
import type {
  IndexChangeList,
  IndexFingerprint,
  IndexIdsResult,
  IndexNeighbours,
  IndexPage,
  IndexRevision,
  IndexSession,
  IndexSessionInfo,
} from '../../modelIndex/session';
import { withArchicadLock } from '../bridge';
import { ProjectNotOpen } from '../inOpenProject';
import type { ArchicadHolder } from '../instances';
import type { ArchicadJournal } from '../journal/ArchicadJournal';
import { elementGuid } from '../journal/references';
import { readPlanElementsFull } from '../plan/elements';
import { ArchicadCommandSession } from './ArchicadCommandSession';
import {
  DOCUMENT,
  readCatalogue,
  readDocument,
  readLinks,
  readNamesVersion,
  readTypes,
  readViews,
  titleOf,
} from './catalogue';
import { type MepElement, readMepPorts } from './mep';
import { ProjectFacts } from './ProjectFacts';
import { readPropertyValues } from './properties';
import { readDigestInputs, readEntities } from './readEntities';
import {
  JOINED_TYPES,
  readElementRelations,
  readSubelements,
  readZoneBoundaries,
  TYPES_WITH_PARTS,
} from './relations';
import { elementShapeStamp } from './versions';

const ADAPTER_VERSION = 2;
const UNCHECKED = 'Archicad could not be checked for changes.';
const LEFT = 'The project is no longer open in this Archicad.';
const OPENINGS: ReadonlySet<string> = new Set(['Door', 'Window', 'Skylight']);
const PAGE = 250;
const FINGERPRINT_PAGE = 500;

const MEP_KEYS = ['type', 'domain'].map((field) => ({
  key: `mep:${field}`,
  name: `MEP ${field}`,
  group: 'MEP',
  storage: 'string',
}));

/** Version of names that couldn't be read, for example because Archicad shows a dialog. */
const UNREAD = 'unread';

interface ListedDomain {
  readonly stage: string;
  readonly list: () => Promise<readonly string[]>;
  readonly read: (ids: readonly string[]) => Promise<IndexBatch>;
}

export interface OpenedProject {
  readonly file: string;
  /** Port of the Archicad that has the project open. */
  readonly port: number;
  readonly journal: ArchicadJournal;
  /** Returns how often the stories were edited since the journal began. */
  readonly storyEdits: () => number;
  readonly projects: DocumentHolders<ArchicadHolder>;
  /** Whether the project was opened only for the index. */
  readonly background: boolean;
  readonly isBusy: () => Promise<boolean>;
  readonly close: () => Promise<void>;
}

/** Reads a project from the Archicad that has it open. */
export class ArchicadIndexSession implements IndexSession {
  readonly app = 'archicad';
  readonly file: string;
  readonly background: boolean;
  readonly #opened: OpenedProject;
  readonly #io: ArchicadCommandSession;
  readonly #project: ProjectFacts;
  #hasEnded = false;
  /**
   * Ids of the elements in each running pass. Cursors are indexes into these lists, so a list must not change
   * while elements are added or deleted. Otherwise, elements that move forward would be skipped.
   */
  readonly #passes = new Map<string, readonly string[]>();
  /** Version of the stories and attributes, and the number of story edits when it was read. */
  #names: { readonly edits: number; readonly version: string } | null = null;

  constructor(opened: OpenedProject) {
    this.#opened = opened;
    this.file = opened.file;
    this.background = opened.background;
    this.#io = new ArchicadCommandSession(opened.port);
    this.#project = new ProjectFacts(this.#io, opened.journal);
  }

  /**
   * Returns the journal's revision, extended by the version of the names. The journal only counts changes of
   * elements.
   */
  #revision() {
    const revision = this.#opened.journal.revision();
    return { ...revision, revision: this.#withNames(revision.revision) };
  }

  #withNames(revision: string): string {
    return `${revision}~${this.#names?.version ?? UNREAD}`;
  }

  async #readNames(isNow: boolean): Promise<void> {
    const edits = this.#opened.storyEdits();
    if (!isNow && this.#names?.edits === edits) return;
    this.#project.forgetDefinitions();
    const version = await readNamesVersion(this.#project).catch(() => UNREAD);
    this.#names = { edits, version };
  }

  info(): Promise<IndexSessionInfo> {
    return this.#ofProject(() => this.#info());
  }

  page(domain: IndexDomain, cursor: string | null): Promise<IndexPage> {
    return this.#ofProject(() => this.#page(domain, cursor));
  }

  ids(asked: readonly string[]): Promise<IndexIdsResult> {
    return this.#ofProject(() => this.#ids(asked));
  }

  fingerprint(cursor: string | null): Promise<IndexFingerprint> {
    return this.#ofProject(() => this.#fingerprint(cursor));
  }

  /**
   * Reads data, and then checks that the project is still open. The port's lock is held for one command at a
   * time, so another project may be opened in between, whose elements must not get into the index. The
   * session then ends, because it may have cached data of that project.
   */
  async #ofProject<Result>(read: () => Promise<Result>): Promise<Result> {
    const { projects, port } = this.#opened;
    if (this.#hasEnded) throw new Error(LEFT);
    const result = await read();
    const held = await projects.whileOpen(this.file, async (holder) => holder.port === port);
    if (held.status === 'open' && held.result) return result;
    this.#hasEnded = true;
    throw held.status === 'open' ? new Error(LEFT) : new ProjectNotOpen(held);
  }

  async #info(): Promise<IndexSessionInfo> {
    const { journal, port } = this.#opened;
    await this.#readNames(false);
    const revision = this.#revision();
    const counts = { document: 1, catalog: 1, types: 1, views: 1, links: 1 };
    return {
      ...revision,
      adapter_version: ADAPTER_VERSION,
      domains: [...Object.keys(counts), ...Object.keys(this.#listed)],
      counts: {
        ...counts,
        elements: (await this.#project.guids()).length,
        spatial: (await this.#idsOfTypes(new Set(['Zone']))).length,
        mep: (await this.#project.mep()).size,
        relations: (await this.#relationSubjects()).length,
      },
      document: { serial: revision.serial ?? String(port), title: titleOf(this.file), path: this.file },
      doc_version: await journal.version(),
    };
  }

  async #page(domain: IndexDomain, cursor: string | null): Promise<IndexPage> {
    const revision = this.#revision();
    const listed = Object.hasOwn(this.#listed, domain) ? this.#listed[domain] : undefined;
    if (!listed) {
      const batch = await this.#whole(domain);
      return { ...revision, batch, next_cursor: null, progress: { done: 1, total: 1 } };
    }
    const { ids, next, done, total } = await this.#slice(domain, cursor, PAGE, listed.list);
    const batch = await listed.read(ids);
    return { ...revision, batch, next_cursor: next, progress: { done, total, stage: listed.stage } };
  }

  #whole(domain: IndexDomain): Promise<IndexBatch> | IndexBatch {
    switch (domain) {
      case 'document':
        return this.#document();
      case 'catalog':
        return readCatalogue(this.#project);
      case 'types':
        return readTypes(this.#project);
      case 'views':
        return readViews(this.#io);
      case 'links':
        return readLinks(this.#io);
      default:
        return { domain, subjects: [] };
    }
  }

  #document(): Promise<IndexBatch> {
    return readDocument(this.#io, this.file, this.#names?.version ?? UNREAD);
  }

  readonly #listed: Partial<Record<IndexDomain, ListedDomain>> = {
    elements: {
      stage: 'Reading elements',
      list: () => this.#project.guids(),
      read: async (ids) => (await readEntities(this.#project, ids, false)).batch,
    },
    spatial: {
      stage: 'Reading zone boundaries',
      list: () => this.#idsOfTypes(new Set(['Zone'])),
      read: (ids) => this.#spatialBatch(ids),
    },
    mep: {
      stage: 'Reading MEP ports',
      list: async () => [...(await this.#project.mep()).keys()].sort(),
      read: async (ids) => this.#mepBatch(ids, await this.#project.mep()),
    },
    relations: {
      stage: 'Reading joins and parts',
      list: () => this.#relationSubjects(),
      read: async (ids) => this.#relationsBatch(ids, await this.#project.types()),
    },
  };

  async #slice(pass: string, cursor: string | null, size: number, list: () => Promise<readonly string[]>) {
    const all = (cursor === null ? undefined : this.#passes.get(pass)) ?? (await list());
    const from = Number(cursor ?? 0);
    const done = Math.min(from + size, all.length);
    const isLast = done >= all.length;
    if (isLast) this.#passes.delete(pass);
    else this.#passes.set(pass, all);
    return { ids: all.slice(from, done), next: isLast ? null : String(done), done, total: all.length };
  }

  async #idsOfTypes(wanted: ReadonlySet<string>): Promise<readonly string[]> {
    const types = await this.#project.types();
    return (await this.#project.guids()).filter((id) => wanted.has(types.get(id) ?? ''));
  }

  #relationSubjects(): Promise<readonly string[]> {
    return this.#idsOfTypes(new Set([...JOINED_TYPES, ...TYPES_WITH_PARTS]));
  }

  async #relationsBatch(
    subjects: readonly string[],
    types: ReadonlyMap<string, string>,
  ): Promise<IndexBatch> {
    const typed = (wanted: ReadonlySet<string>) => subjects.filter((id) => wanted.has(types.get(id) ?? ''));
    const joins = await readElementRelations(this.#io, typed(JOINED_TYPES));
    const parts = await readSubelements(this.#io, typed(TYPES_WITH_PARTS));
    return { domain: 'relations', subjects, relations: [...joins, ...parts] };
  }

  async #spatialBatch(subjects: readonly string[]): Promise<IndexBatch> {
    return { domain: 'spatial', subjects, relations: await readZoneBoundaries(this.#io, subjects) };
  }

  async #mepBatch(
    subjects: readonly string[],
    elements: ReadonlyMap<string, MepElement>,
  ): Promise<IndexBatch> {
    const props = subjects.flatMap((id) => {
      const { type = null, domain = null } = elements.get(id) ?? {};
      return [
        ...(type ? [[id, 'mep:type', null, type, null, 1] as const] : []),
        ...(domain ? [[id, 'mep:domain', null, domain, null, 1] as const] : []),
      ];
    });
    const ports = await readMepPorts(this.#io, subjects);
    return { domain: 'mep', subjects, prop_keys: MEP_KEYS, props, ...ports };
  }

  async busy(): Promise<boolean> {
    return !this.background && (await this.#opened.isBusy());
  }

  async revision(isNow = false): Promise<IndexRevision> {
    if (this.#hasEnded) throw new Error(LEFT);
    const { journal, port } = this.#opened;
    const asked = Date.now();
    const { tracking } = journal.status();
    await journal.freshen(isNow);
    const status = journal.status();
    if (status.port !== port) throw new Error(LEFT);
    // The check fails if Archicad shows a dialog, or if it was restarted and the journal hasn't noticed yet.
    const isUnchecked = status.session === null || (tracking && !journal.hasCheckedSince(asked));
    if (isNow && isUnchecked) throw new Error(UNCHECKED);
    await this.#readNames(isNow);
    return this.#revision();
  }

  async version() {
    return { ...this.#revision(), doc_version: await this.#opened.journal.version() };
  }

  /** Includes a change set for edited stories and attributes, which the journal doesn't have. */
  async changes(counter: number, session: string | null, known: string): Promise<IndexChangeList> {
    this.#project.forgetDefinitions();
    const { sets: all, ...list } = this.#opened.journal.changesSince(counter, session);
    const revision = this.#withNames(list.revision);
    const sets = all.map((set) => ({ ...set, revision: this.#withNames(set.revision) }));
    if (known.split('~')[1] === revision.split('~')[1]) return { ...list, revision, sets };
    const names = {
      counter: list.counter ?? counter,
      revision,
      at: new Date().toISOString(),
      added: [],
      modified: [DOCUMENT],
      deleted: [],
    };
    return { ...list, revision, sets: [...sets, names] };
  }

  async changedSince() {
    return { supported: false };
  }

  async #ids(asked: readonly string[]): Promise<IndexIdsResult> {
    const revision = this.#revision();
    const ids = [...new Set(asked.flatMap((id) => elementGuid(id) ?? []))];
    // Without the list, all of these elements are read, which also shows which ones were deleted.
    const present = await this.#project.guids().then(
      (guids) => new Set(guids),
      () => new Set(ids),
    );
    const batches: IndexBatch[] = asked.includes(DOCUMENT) ? await this.#documentBatches() : [];
    const deleted = ids.filter((id) => !present.has(id));
    if (deleted.length > 0) batches.push({ domain: 'elements', subjects: [], deleted });
    const seen = new Set(ids);
    const work = ids.filter((id) => present.has(id));
    while (work.length > 0) {
      for (const batch of await this.#readWhole(work.splice(0, PAGE))) {
        batches.push(batch);
        // The parts of a changed element are read as well, because Archicad only reports the whole element as
        // changed.
        for (const [, relation, part] of batch.relations ?? []) {
          if (relation !== 'has_part' || seen.has(part)) continue;
          seen.add(part);
          work.push(part);
        }
      }
    }
    if (batches.length === 0) batches.push({ domain: 'elements', full: true });
    return { ...revision, batches };
  }

  async #documentBatches(): Promise<IndexBatch[]> {
    return [
      await this.#document(),
      await readCatalogue(this.#project),
      await readTypes(this.#project),
      await readViews(this.#io),
    ];
  }

  readonly neighbours: IndexNeighbours = {
    causes: new Set(['Zone', 'CurtainWall', ...JOINED_TYPES].filter((type) => !OPENINGS.has(type))),
    affected: new Set(['Zone', ...JOINED_TYPES]),
  };

  /** Returns the rows of all domains for a few elements. */
  async #readWhole(ids: readonly string[]): Promise<readonly IndexBatch[]> {
    const { batch, types } = await readEntities(this.#project, ids, true);
    const related = [...types].flatMap(([id, type]) =>
      JOINED_TYPES.has(type) || TYPES_WITH_PARTS.has(type) ? [id] : [],
    );
    const zones = [...types].flatMap(([id, type]) => (type === 'Zone' ? [id] : []));
    const mep = await this.#project.mep();
    const ofMep = [...types.keys()].filter((id) => mep.has(id));
    return [
      batch,
      ...(related.length > 0 ? [await this.#relationsBatch(related, types)] : []),
      ...(zones.length > 0 ? [await this.#spatialBatch(zones)] : []),
      ...(ofMep.length > 0 ? [await this.#mepBatch(ofMep, mep)] : []),
    ];
  }

  async #fingerprint(cursor: string | null): Promise<IndexFingerprint> {
    const { journal } = this.#opened;
    const revision = this.#revision();
    if (cursor === null) this.#project.forgetDefinitions();
    const page = await this.#slice('fingerprint', cursor, FINGERPRINT_PAGE, () => this.#project.guids());
    const { ids, next, done, total } = page;
    const stamps = (await this.#project.stamps(ids)) ?? (await this.#shapeStamps(ids));
    const stamped = ids.filter((id) => stamps.has(id));
    const { digestOf } = await readDigestInputs(this.#project, stamped, async () =>
      readPropertyValues(this.#io, stamped, (await this.#project.sets()).digest),
    );
    const ending = this.#project.hasPlugin() ? '' : 'p';
    return {
      ...revision,
      rows: [
        ...(cursor === null ? await this.#documentVersion() : []),
        ...ids.map((id) => {
          const stamp = stamps.get(id);
          return [id, stamp === undefined ? '' : `${stamp}.${digestOf(id)}${ending}`] as const;
        }),
      ],
      next_cursor: next,
      progress: { done, total },
      doc_version: await journal.version(),
    };
  }

  async #documentVersion(): Promise<IndexFingerprint['rows']> {
    const { entities = [] } = await this.#document();
    return entities.flatMap(({ id, version }) =>
      id === DOCUMENT && version ? [[id, version] as const] : [],
    );
  }

  async #shapeStamps(ids: readonly string[]): Promise<ReadonlyMap<string, string>> {
    const { port } = this.#opened;
    const { elements } = await withArchicadLock(port, () => readPlanElementsFull(port, ids));
    return new Map([...elements].map(([id, element]) => [id, elementShapeStamp(element)]));
  }

  close(): Promise<void> {
    return this.#opened.close();
  }
}
