import { basename } from 'node:path';
import { reasonOf } from '../../../node/reasonOf';
import type { ModelIndexEntryStatus } from '../../../shared/records/models';
import { answersWithin } from '../../../shell/answering';
import { type FileState, fileStateOf, isSameFile } from '../../files/fileVersion';
import { createTaskQueue } from '../../taskQueue';
import { buildModelIndex } from '../buildModelIndex';
import type { ModelFreshness } from '../modelIndex';
import { INDEX_DOMAINS, type IndexPlugin, MODEL_INDEX_SCHEMA_VERSION } from '../schema';
import type { IndexAdapter, IndexConnectResult, IndexSession } from '../session';
import { type IndexStore, isDamaged } from '../store/IndexStore';
import { type IndexSyncResult, recordDocVersion, syncModelIndex } from '../syncModelIndex';
import { BuildEstimate } from './BuildEstimate';
import { type LiveSession, ModelLink, ProgramBusy } from './ModelLink';
import type { ManifestModel } from './ProjectFolder';
import { StoredIndex } from './StoredIndex';
import { within } from './within';

const RETRY_MS = 15_000;
/** Longest pause in ms after failures, because a try can read a large file or keep a program busy. */
const MAX_RETRY_MS = 3_600_000;
const CATALOG = INDEX_DOMAINS.indexOf('catalog');

/** Functions of the project that its models use. */
export interface EntryNeeds {
  readonly store: IndexStore;
  log(text: string): void;
  /** Sends the current status to the pages. */
  tell(): void;
  save(): Promise<void>;
  /** Runs the work when everything that was queued before has ended. */
  queue(work: () => Promise<void>): void;
  /** Whether the model has to wait because its program lacks a plugin. */
  isHeld(entry: ModelEntry): Promise<boolean>;
}

const UNREAD = {
  state: 'queued',
  usable: false,
  stage: null,
  domain: null,
  done: 0,
  total: null,
  etaS: null,
  error: null,
} as const;

/**
 * Manages one model of a project and its index. The index is updated in two ways: by a job, which may start
 * the model's program and waits for the jobs of other models, and by a sync, which only reads a model that is
 * open.
 */
export class ModelEntry {
  /** Whether the user doesn't want this model to be indexed. */
  skipped: boolean;
  /** Whether the project's chat waits for this model. */
  gate: boolean;
  readonly path: string;
  readonly adapter: IndexAdapter;
  readonly link: ModelLink;
  readonly #needs: EntryNeeds;
  readonly #index: StoredIndex;
  /** Runs jobs, syncs and deletions of the index one after another. */
  readonly #lane = createTaskQueue();
  readonly #closed = new AbortController();
  #status: ModelIndexEntryStatus;
  /** State of the model's file when its index was last updated. */
  #indexedFile: FileState | null = null;
  #job: AbortController | null = null;
  #isQueued = false;
  #nextSync: { reason: string; done: Promise<void> } | null = null;
  #retry: NodeJS.Timeout | undefined;
  /** Pause in ms after the next failure. */
  #retryMs = RETRY_MS;
  /** Time in ms until which a model whose last update failed is left alone. */
  #restsUntil = 0;
  /** State of the model's file at the last attempt to read it. */
  #triedFile: FileState | null = null;

  constructor(
    needs: EntryNeeds,
    adapter: IndexAdapter,
    { path, file }: { readonly path: string; readonly file: string },
    known: ManifestModel | null,
    gate: boolean,
  ) {
    this.#needs = needs;
    this.adapter = adapter;
    this.path = path;
    this.link = new ModelLink(adapter, path, this.#log);
    this.#index = new StoredIndex(needs.store, file, this.#log);
    this.skipped = known?.skipped === true;
    this.gate = gate;
    this.#status = {
      path,
      name: basename(path),
      app: adapter.app,
      file,
      ...UNREAD,
      revision: known?.revision ?? null,
      indexedAt: known?.indexedAt ?? null,
    };
  }

  readonly #log = (text: string): void => this.#needs.log(`${this.path}: ${text}`);

  get status(): ModelIndexEntryStatus {
    return this.skipped ? { ...this.#status, skipped: true } : this.#status;
  }

  get isClosed(): boolean {
    return this.#closed.signal.aborted;
  }

  /** Whether the index has been built. It may be behind the model. */
  get isReady(): boolean {
    return this.#status.state === 'ready' || this.#status.state === 'stale';
  }

  /** Whether the last update failed, so that regular checks pause. */
  get isResting(): boolean {
    return Date.now() < this.#restsUntil;
  }

  /** Loads the state of an existing index. */
  async load(known: ManifestModel | null, schemaVersion: number): Promise<void> {
    const { isComplete, isUsable, isDirty, revision } = await this.#index.open();
    const file = await fileStateOf(this.path);
    const isCurrent = schemaVersion === MODEL_INDEX_SCHEMA_VERSION && isSameFile(known, file);
    const stored = { usable: isUsable, ...(revision !== null && { revision }) };
    if (!isComplete || !isCurrent) {
      this.#set({ ...stored, state: this.skipped ? 'skipped' : 'queued' });
      return;
    }
    this.gate = false;
    // Set only for a current index, because the manifest must not record the state of a file that was never
    // read.
    this.#indexedFile = file;
    this.#set({ ...stored, state: isDirty ? 'stale' : 'ready' });
  }

  manifest(nameOfIndexFile: (file: string) => string): ManifestModel {
    const { path, app, file, state, revision, indexedAt } = this.#status;
    return {
      path,
      app,
      file: nameOfIndexFile(file),
      state,
      revision,
      indexedAt,
      size: this.#indexedFile?.size ?? null,
      mtimeMs: this.#indexedFile?.mtimeMs ?? null,
      ...(this.skipped ? { skipped: true } : {}),
    };
  }

  /** Whether the model can be read without starting a program or opening the model. */
  async isLive(): Promise<boolean> {
    return (await this.link.live(this.#closed.signal).catch(() => null)) !== null;
  }

  /** Makes the model wait for a plugin. With null as `plugin`, a waiting model continues. */
  hold(plugin: IndexPlugin | null, message: string | null): void {
    const isHeld = this.#status.state === 'plugin';
    if (plugin === null) {
      if (isHeld) this.#set({ state: 'queued', error: null });
      return;
    }
    if (!isHeld) this.#log(`waiting for the ${plugin} plugin`);
    this.#set({ state: 'plugin', stage: null, error: message });
  }

  skip(): void {
    this.skipped = true;
    this.gate = false;
    this.#needs.tell();
  }

  retry(): void {
    this.skipped = false;
    this.#retryMs = RETRY_MS;
    clearTimeout(this.#retry);
    if (this.#status.state === 'building' || this.#status.state === 'syncing') {
      this.#needs.tell();
      return;
    }
    this.#set({ state: 'queued' });
    this.queue();
  }

  /** Deletes the index, cancels a running build, and starts a new one. */
  rebuild(): void {
    this.#job?.abort();
    this.skipped = false;
    this.gate = false;
    this.#startOver();
  }

  /** Called when a query finds the index damaged. */
  async replaceDamaged(error: unknown): Promise<void> {
    await this.#index.dropDamaged(error);
    this.#startOver();
  }

  #startOver(): void {
    this.#retryMs = RETRY_MS;
    clearTimeout(this.#retry);
    this.#set({ ...UNREAD, revision: null, indexedAt: null });
    this.#lane(() => this.#index.drop()).catch(() => {});
    this.queue();
  }

  /** Queues a job that builds or updates the index. */
  queue(): void {
    if (this.#isQueued || this.isClosed) return;
    this.#isQueued = true;
    this.#needs.queue(async () => {
      this.#isQueued = false;
      if (this.#status.state === 'queued' && !this.skipped && (await this.#needs.isHeld(this))) return;
      await this.#lane(() => this.#runJob());
    });
  }

  async #runJob(): Promise<void> {
    if (this.skipped || this.isClosed) return;
    const job = new AbortController();
    this.#job = job;
    const signal = AbortSignal.any([job.signal, this.#closed.signal]);
    // No program is started for an update that the user isn't waiting for.
    const isInBackground = !this.gate && this.#status.state === 'stale';
    try {
      const { isComplete } = await this.#index.state();
      this.#triedFile = await fileStateOf(this.path);
      const stage = `Connecting to ${this.link.label}`;
      this.#set({ state: isComplete ? 'syncing' : 'building', stage, error: null });
      const connected = await this.link.open(!isInBackground, signal, (stage) => this.#set({ stage }));
      if (connected.ok) await this.#update(connected.session, isComplete, signal);
      else if (!signal.aborted) this.#postpone(connected, isInBackground);
    } catch (error) {
      if (!signal.aborted) await this.#fail(error, isInBackground);
    } finally {
      this.#job = null;
      await this.link.close();
    }
  }

  /** Reads the model into its index, or only what has changed if the index is complete. */
  async #update(session: IndexSession, isComplete: boolean, signal: AbortSignal): Promise<void> {
    const { store, file } = this.#index;
    if (!isComplete) await this.#build(session, signal);
    if (signal.aborted) return;
    this.#set({ state: 'syncing', stage: 'Catching up with changes', etaS: null });
    // Read before the sync, so that a save during the sync is noticed later.
    const fileState = await fileStateOf(this.path);
    const result = await syncModelIndex(store, file, session, isComplete ? 'open' : 'build');
    if (signal.aborted) return;
    const { revision, changed, deleted, reconciled } = result;
    this.#log(
      `caught up to ${revision} (${changed} changed, ${deleted} deleted${reconciled ? ', reconciled' : ''})`,
    );
    this.gate = false;
    await this.#ready(result, fileState);
  }

  async #build(session: IndexSession, signal: AbortSignal): Promise<void> {
    const { store, file } = this.#index;
    const estimate = new BuildEstimate();
    const start = performance.now();
    this.#log('build started');
    await buildModelIndex(
      store,
      file,
      session,
      ({ domain, stage, done, total }) => {
        if (signal.aborted) return;
        const usable = this.#status.usable || INDEX_DOMAINS.indexOf(domain) > CATALOG;
        const etaS = estimate.secondsLeft(done, total);
        this.#set({ state: 'building', domain, stage, done, total, usable, etaS });
      },
      signal,
    );
    this.#log(`build done in ${Math.round((performance.now() - start) / 1000)} s`);
  }

  /** Ends a job whose model can't be read at the moment. */
  #postpone(
    { error, waiting, hasFailed }: Extract<IndexConnectResult, { ok: false }>,
    isInBackground: boolean,
  ): void {
    this.#set({ state: isInBackground ? 'stale' : 'waiting', stage: null, error });
    if (isInBackground) return;
    this.#log(`waiting: ${error}`);
    this.#retryLater(hasFailed === true || !waiting);
  }

  async #fail(error: unknown, isInBackground: boolean): Promise<void> {
    const isLost = isDamaged(error);
    if (isLost) await this.#index.dropDamaged(error);
    const isOccupied = this.adapter.isOccupied(error);
    const state = isInBackground && !isLost ? 'stale' : isOccupied ? 'waiting' : 'failed';
    this.#set({ state, stage: null, etaS: null, error: this.#reasonForUsers(error) });
    this.#log(`failed: ${reasonOf(error)}`);
    if (state !== 'stale') this.#retryLater(!isOccupied);
  }

  /** Returns the pause after a failure, which is twice as long as the one before. */
  #nextPause(): number {
    const pause = this.#retryMs;
    this.#retryMs = Math.min(2 * pause, MAX_RETRY_MS);
    return pause;
  }

  /** Schedules another attempt, after longer and longer pauses if the model can't be read. */
  #retryLater(hasFailed: boolean): void {
    clearTimeout(this.#retry);
    this.#retry = setTimeout(
      () => {
        const { state } = this.#status;
        if (this.skipped || this.isClosed || (state !== 'waiting' && state !== 'failed')) return;
        this.#set({ state: 'queued' });
        this.queue();
      },
      hasFailed ? this.#nextPause() : RETRY_MS,
    );
    this.#retry.unref();
  }

  /**
   * Updates the index if the model can be read without starting a program. Calls that arrive while a sync is
   * queued share it. Never throws.
   */
  sync(reason: string): Promise<void> {
    if (this.#nextSync) {
      // Only a sync with this reason also checks the file.
      if (reason === 'file') this.#nextSync.reason = reason;
      return this.#nextSync.done;
    }
    const next = { reason, done: Promise.resolve() };
    this.#nextSync = next;
    next.done = this.#lane(async () => {
      this.#nextSync = null;
      if (this.isClosed) return;
      if (this.isReady) await this.#syncNow(next.reason);
      else if (next.reason === 'file') await this.#retryIfSaved();
    });
    return next.done;
  }

  /** Tries a model again at once if its file has been saved since the last attempt. */
  async #retryIfSaved(): Promise<void> {
    const { state } = this.#status;
    if (this.skipped || (state !== 'waiting' && state !== 'failed')) return;
    const file = await fileStateOf(this.path);
    if (file && !isSameFile(this.#triedFile, file)) this.retry();
  }

  async #syncNow(reason: string): Promise<void> {
    if (this.#restoreIndex()) return;
    // A file on an unreachable server hasn't changed, and a read of each model would occupy a thread.
    if (!(await answersWithin(this.path))) return;
    const file = await fileStateOf(this.path);
    // Any change in the folder can lead here.
    if (reason === 'file' && this.isResting && isSameFile(this.#triedFile, file)) return;
    this.#triedFile = file;
    try {
      const live = await this.link.live(this.#closed.signal);
      if (live) await this.#syncWith(live, reason);
      else {
        const wasLive = this.link.takeLoss();
        if (reason === 'file' || wasLive) await this.#checkFile(wasLive);
      }
    } catch (error) {
      // The next sync finds what has changed meanwhile.
      if (this.isClosed || error instanceof ProgramBusy) return;
      this.link.forget();
      if (isDamaged(error)) await this.replaceDamaged(error);
      else {
        if (!this.adapter.isOccupied(error)) this.#restsUntil = Date.now() + this.#nextPause();
        this.#set({ state: 'stale', stage: null, error: this.#reasonForUsers(error) });
      }
    }
  }

  async #syncWith({ session, revision }: LiveSession, reason: string): Promise<void> {
    const { store, file } = this.#index;
    const fileState = await fileStateOf(this.path);
    if (revision !== this.#status.revision) {
      this.#set({ state: 'syncing', stage: 'Syncing changes' });
      const result = await syncModelIndex(store, file, session, reason);
      if (this.isClosed) return;
      const { changed, deleted, reconciled } = result;
      if (reconciled) this.#log(`reconciled (${changed} changed, ${deleted} deleted)`);
      await this.#ready(result, fileState);
    } else if (reason === 'file') {
      await recordDocVersion(store, file, session, revision);
      await this.#ready(null, fileState);
    } else if (this.#status.state === 'stale') await this.#ready(null, fileState);
  }

  /** Rebuilds an index whose file was deleted. Returns whether that was the case. */
  #restoreIndex(): boolean {
    if (!this.isReady || this.#index.exists) return false;
    this.#log('index deleted, rebuilding');
    this.#startOver();
    return true;
  }

  /**
   * Marks the index as stale if the file has changed, or if the program closed with unsaved changes that are
   * in the index. Used when no program has the model open.
   */
  async #checkFile(wasLive: boolean): Promise<void> {
    const isOther = !isSameFile(this.#indexedFile, await fileStateOf(this.path));
    const isUnsaved = wasLive && (await this.#index.state()).isDirty;
    if (!isOther && !isUnsaved) return;
    if (isOther) this.#log('changed on disk with no app holding it, catching up in the background');
    this.#set({ state: 'stale', stage: null, error: null });
    this.queue();
  }

  /** Updates the index if that is possible in time, and returns how current it is. */
  async freshen(timeoutMs: number): Promise<ModelFreshness> {
    if (this.#restoreIndex())
      return {
        model: this.path,
        revision: null,
        fresh: false,
        live: false,
        pending: [],
        incomplete: this.#lackOfEntities(),
      };
    const live = await this.#syncInTime(timeoutMs);
    const stored = await this.#index.state().catch(() => null);
    const { state, revision } = this.#status;
    const isCurrent = live
      ? // A revision may change without any change to the elements. Then only the status is updated.
        live.revision === stored?.revision || live.revision === revision
      : live === null &&
        state === 'ready' &&
        stored?.isDirty !== true &&
        isSameFile(this.#indexedFile, await fileStateOf(this.path));
    return {
      model: this.path,
      revision: stored?.revision ?? revision,
      fresh: isCurrent && stored?.isComplete === true,
      live: Boolean(live),
      pending: [],
      ...(stored?.isComplete !== true && { incomplete: this.#lackOfEntities() }),
    };
  }

  /** Returns a warning for the agent, which would take the counts of an unfinished index for the model's. */
  #lackOfEntities(): string {
    const { done, total } = this.#status;
    const read = total ? ` Only ${done} of ${total} entities have been read.` : '';
    return `The index is still being built: counts and sums are too low.${read}`;
  }

  /**
   * Syncs with the program that has the model open, and returns its session. Null if no program has the model
   * open, and undefined if that is unknown, because the program doesn't respond in time.
   */
  async #syncInTime(timeoutMs: number): Promise<LiveSession | null | undefined> {
    const until = performance.now() + timeoutMs;
    const inTime = <Result>(work: Promise<Result>) => within(work, until - performance.now());
    const ask = (isNow: boolean) => inTime(this.link.live(this.#closed.signal, isNow).catch(() => undefined));
    const live = await ask(true);
    const canSync = this.isReady || this.#status.state === 'syncing';
    if (!live || live.revision === this.#status.revision || !canSync) return live;
    await inTime(this.sync('agent-read'));
    const now = await ask(false);
    // Undefined means that the time is up. The earlier result then stays valid.
    return now === undefined ? live : now;
  }

  async #ready(result: IndexSyncResult | null, fileState: FileState | null): Promise<void> {
    this.#retryMs = RETRY_MS;
    this.#restsUntil = 0;
    if (fileState) this.#indexedFile = fileState;
    this.#set({
      state: 'ready',
      usable: true,
      stage: null,
      domain: null,
      etaS: null,
      error: null,
      ...(result ? { revision: result.revision, indexedAt: new Date().toISOString() } : {}),
    });
    await this.#needs.save();
  }

  /** Cancels running tasks, and then closes the index or deletes it. */
  close(then: 'keep' | 'drop'): void {
    this.#closed.abort();
    clearTimeout(this.#retry);
    this.#lane(() => (then === 'drop' ? this.#index.drop() : this.#index.close())).catch(() => {});
  }

  readonly #reasonForUsers = (error: unknown): string => (this.adapter.reasonOf ?? reasonOf)(error);

  #set(fields: Partial<ModelIndexEntryStatus>): void {
    if (this.isClosed) return;
    this.#status = { ...this.#status, ...fields };
    this.#needs.tell();
  }
}
