import { existsSync } from 'node:fs';
import { stat } from 'node:fs/promises';
import { basename } from 'node:path';
import { reasonOf } from '../../../../shared/reasonOf';
import type { ModelIndexEntryStatus, ModelIndexState } from '../../../../shared/records/models';
import { type BuildProgress, buildModelIndex } from '../buildModelIndex';
import type { ModelFreshness } from '../modelIndex';
import {
  INDEX_DOMAINS,
  type IndexPlugin,
  INDEX_META_KEYS as KEYS,
  MODEL_INDEX_SCHEMA_VERSION,
} from '../schema';
import type { IndexAdapter } from '../session';
import type { IndexMeta } from '../store/calls';
import { type IndexStore, isDamaged } from '../store/IndexStore';
import { type IndexSyncResult, recordDocVersion, syncModelIndex } from '../syncModelIndex';
import { Chain } from './Chain';
import { ModelLink } from './ModelLink';
import type { ManifestModel } from './ProjectFolder';
import { within } from './within';

const RETRY_MS = 15_000;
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

interface FileState {
  readonly size: number;
  readonly mtimeMs: number;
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

/** Manages one model of a project and its index. Tasks on the index run one after another. */
export class ModelEntry {
  /** Whether the user doesn't want this model to be indexed. */
  skipped: boolean;
  /** Whether the project's chat waits for this model. */
  gate: boolean;
  readonly path: string;
  readonly adapter: IndexAdapter;
  readonly #needs: EntryNeeds;
  readonly link: ModelLink;
  readonly #lane = new Chain();
  readonly #closed = new AbortController();
  #status: ModelIndexEntryStatus;
  /** State of the model's file when its index was last updated. */
  #file: FileState | null = null;
  #running: AbortController | null = null;
  #isQueued = false;
  #nextSync: { reason: string; done: Promise<void> } | null = null;
  #retry: NodeJS.Timeout | undefined;

  constructor(
    needs: EntryNeeds,
    adapter: IndexAdapter,
    place: { readonly path: string; readonly file: string },
    known: ManifestModel | null,
    gate: boolean,
  ) {
    this.#needs = needs;
    this.adapter = adapter;
    this.path = place.path;
    this.link = new ModelLink(adapter, place.path, (text) => needs.log(`${place.path}: ${text}`));
    this.skipped = known?.skipped === true;
    this.gate = gate;
    this.#status = {
      path: place.path,
      name: basename(place.path),
      app: adapter.app,
      file: place.file,
      ...UNREAD,
      revision: known?.revision ?? null,
      indexedAt: known?.indexedAt ?? null,
    };
  }

  get status(): ModelIndexEntryStatus {
    return this.skipped ? { ...this.#status, skipped: true } : this.#status;
  }

  get isClosed(): boolean {
    return this.#closed.signal.aborted;
  }

  /** Loads the state of an existing index. */
  async load(known: ManifestModel | null, schemaVersion: number): Promise<void> {
    const { store, log } = this.#needs;
    const { file } = this.#status;
    let meta: IndexMeta = {};
    if (existsSync(file)) {
      meta = await store.open(file).catch(async (error: unknown) => {
        // Only a damaged index is deleted. Other errors, such as a process that had to be ended, don't affect
        // the file.
        if (isDamaged(error)) {
          log(`${this.path}: index unreadable, rebuilding (${reasonOf(error)})`);
          await store.drop(file);
        }
        return {};
      });
    }
    const isUsable = meta[KEYS.usable] === true;
    const now = await fileStateOf(this.path);
    const isCurrent = schemaVersion === MODEL_INDEX_SCHEMA_VERSION && isSameFile(known, now);
    let state: ModelIndexState = this.skipped ? 'skipped' : 'queued';
    if (meta[KEYS.complete] === true && isCurrent) {
      state = meta[KEYS.dirty] === true ? 'stale' : 'ready';
      this.gate = false;
      // Set only for a current index, because the manifest must not record the state of a file that was never
      // read.
      this.#file = now;
    }
    const revision = meta[KEYS.revision];
    this.#set({ state, usable: isUsable, ...(typeof revision === 'string' ? { revision } : {}) });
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
      size: this.#file?.size ?? null,
      mtimeMs: this.#file?.mtimeMs ?? null,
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
    if (!isHeld) this.#needs.log(`${this.path}: waiting for the ${plugin} plugin`);
    this.#set({ state: 'plugin', stage: null, error: message });
  }

  skip(): void {
    this.skipped = true;
    this.gate = false;
    this.#needs.tell();
  }

  retry(): void {
    this.skipped = false;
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
    this.#running?.abort();
    this.skipped = false;
    this.gate = false;
    this.#startOver();
  }

  #startOver(): void {
    clearTimeout(this.#retry);
    this.#set({
      ...UNREAD,
      revision: null,
      indexedAt: null,
    });
    this.#lane.run(() => this.#needs.store.drop(this.#status.file)).catch(() => {});
    this.queue();
  }

  queue(): void {
    if (this.#isQueued || this.isClosed) return;
    this.#isQueued = true;
    this.#needs.queue(() => this.#work());
  }

  async #work(): Promise<void> {
    this.#isQueued = false;
    if (this.#status.state === 'queued' && !this.skipped && (await this.#needs.isHeld(this))) return;
    await this.#lane.run(() => this.#workNow());
  }

  async #workNow(): Promise<void> {
    if (this.skipped || this.isClosed) return;
    const work = new AbortController();
    this.#running = work;
    const signal = AbortSignal.any([work.signal, this.#closed.signal]);
    // No program is started for an update that the user isn't waiting for.
    const isCatchUp = !this.gate && this.#status.state === 'stale';
    try {
      const error = await this.#buildOrSync(!isCatchUp, signal);
      if (error === null || signal.aborted) return;
      this.#set({ state: isCatchUp ? 'stale' : 'waiting', stage: null, error });
      if (isCatchUp) return;
      this.#needs.log(`${this.path}: waiting: ${error}`);
      this.#retryLater();
    } catch (error) {
      if (signal.aborted) return;
      const isLost = isDamaged(error);
      if (isLost) await this.#dropDamaged(error);
      const state = isCatchUp && !isLost ? 'stale' : 'failed';
      this.#set({ state, stage: null, etaS: null, error: reasonOf(error) });
      this.#needs.log(`${this.path}: failed: ${reasonOf(error)}`);
      if (state === 'failed') this.#retryLater();
    } finally {
      this.#running = null;
      await this.link.close();
    }
  }

  /** Builds or updates the index. Returns null, or the reason why the model can't be read now. */
  async #buildOrSync(allowLaunch: boolean, signal: AbortSignal): Promise<string | null> {
    const { store } = this.#needs;
    const { file } = this.#status;
    const log = (text: string) => this.#needs.log(`${this.path}: ${text}`);
    const isComplete = existsSync(file) && (await store.meta(file))[KEYS.complete] === true;
    const stage = `Connecting to ${this.link.label}`;
    this.#set({ state: isComplete ? 'syncing' : 'building', stage, error: null });
    const connected = await this.link.open(allowLaunch, signal, (stage) => this.#set({ stage }));
    if (!connected.ok) return connected.error;

    const { session } = connected;
    if (!isComplete) {
      log('build started');
      const start = performance.now();
      await buildModelIndex(store, file, session, this.#reporter(signal), signal);
      log(`build done in ${Math.round((performance.now() - start) / 1000)} s`);
    }
    if (signal.aborted) return null;
    this.#set({ state: 'syncing', stage: 'Catching up with changes', etaS: null });
    // Read before the sync, so that a save during the sync is noticed later.
    const fileState = await fileStateOf(this.path);
    const result = await syncModelIndex(store, file, session, isComplete ? 'open' : 'build');
    if (signal.aborted) return null;
    const { revision, changed, deleted, reconciled } = result;
    log(
      `caught up to ${revision} (${changed} changed, ${deleted} deleted${reconciled ? ', reconciled' : ''})`,
    );
    this.gate = false;
    await this.#ready(result, fileState);
    return null;
  }

  #reporter(signal: AbortSignal): (progress: BuildProgress) => void {
    let first: { readonly at: number; readonly done: number } | null = null;
    return ({ domain, stage, done, total }) => {
      if (signal.aborted) return;
      const now = performance.now();
      first ??= { at: now, done };
      const seconds = (now - first.at) / 1000;
      const rate = seconds > 2 ? (done - first.done) / seconds : 0;
      const usable = this.#status.usable || INDEX_DOMAINS.indexOf(domain) > CATALOG;
      const etaS = rate > 0 ? Math.max(0, Math.round((total - done) / rate)) : null;
      this.#set({ state: 'building', domain, stage, done, total, usable, etaS });
    };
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
    next.done = this.#lane.run(async () => {
      this.#nextSync = null;
      if (!this.isClosed && this.isReady) await this.#syncNow(next.reason);
    });
    return next.done;
  }

  get isReady(): boolean {
    return this.#status.state === 'ready' || this.#status.state === 'stale';
  }

  async #syncNow(reason: string): Promise<void> {
    const { store, log } = this.#needs;
    const { file } = this.#status;
    if (this.#restoreIndex()) return;
    try {
      const live = await this.link.live(this.#closed.signal);
      if (!live) {
        const wasLive = this.link.takeLoss();
        if (reason === 'file' || wasLive) await this.#checkFile(wasLive);
        return;
      }
      const { session, revision } = live;
      const fileState = await fileStateOf(this.path);
      if (revision !== this.#status.revision) {
        this.#set({ state: 'syncing', stage: 'Syncing changes' });
        const result = await syncModelIndex(store, file, session, reason);
        if (this.isClosed) return;
        const { changed, deleted, reconciled } = result;
        if (reconciled) log(`${this.path}: reconciled (${changed} changed, ${deleted} deleted)`);
        await this.#ready(result, fileState);
      } else if (reason === 'file') {
        await recordDocVersion(store, file, session, revision);
        await this.#ready(null, fileState);
      } else if (this.#status.state === 'stale') await this.#ready(null, fileState);
    } catch (error) {
      if (this.isClosed) return;
      this.link.forget();
      if (isDamaged(error)) await this.replaceDamaged(error);
      else this.#set({ state: 'stale', stage: null, error: reasonOf(error) });
    }
  }

  /** Rebuilds an index whose file was deleted. Returns whether that was the case. */
  #restoreIndex(): boolean {
    if (!this.isReady || existsSync(this.#status.file)) return false;
    this.#needs.log(`${this.path}: index deleted, rebuilding`);
    this.#startOver();
    return true;
  }

  /**
   * Marks the index as stale if the file has changed, or if the program closed with unsaved changes that are
   * in the index. Used when no program has the model open.
   */
  async #checkFile(wasLive: boolean): Promise<void> {
    const now = await fileStateOf(this.path);
    const isOther = !isSameFile(this.#file, now);
    const isUnsaved = wasLive && (await this.#needs.store.meta(this.#status.file))[KEYS.dirty] === true;
    if (!isOther && !isUnsaved) return;
    if (isOther) {
      this.#needs.log(`${this.path}: changed on disk with no app holding it, catching up in the background`);
    }
    this.#set({ state: 'stale', stage: null, error: null });
    this.queue();
  }

  /** Updates the index if that is possible in time, and returns how current it is. */
  async freshen(timeoutMs: number): Promise<ModelFreshness> {
    const until = performance.now() + timeoutMs;
    const inTime = <Result>(work: Promise<Result>) => within(work, until - performance.now());
    const { store } = this.#needs;
    const { file } = this.#status;
    const ask = (isNow: boolean) => inTime(this.link.live(this.#closed.signal, isNow).catch(() => null));

    if (this.#restoreIndex())
      return { model: this.path, revision: null, fresh: false, live: false, pending: [] };
    let live = await ask(true);
    if (
      live &&
      live.revision !== this.#status.revision &&
      (this.isReady || this.#status.state === 'syncing')
    ) {
      await inTime(this.sync('agent-read'));
      const now = await ask(false);
      // Undefined means that the time is up. The earlier result then stays valid.
      if (now !== undefined) live = now;
    }
    const meta = existsSync(file) ? await store.meta(file).catch((): IndexMeta => ({})) : {};
    const { state, revision } = this.#status;
    const stored = meta[KEYS.revision];
    const isFresh = live
      ? // A revision may change without any change to the elements. Then only the status is updated.
        live.revision === stored || live.revision === revision
      : state === 'ready' &&
        meta[KEYS.dirty] !== true &&
        isSameFile(this.#file, await fileStateOf(this.path));
    return {
      model: this.path,
      revision: typeof stored === 'string' ? stored : revision,
      fresh: isFresh,
      live: Boolean(live),
      pending: [],
    };
  }

  async #ready(result: IndexSyncResult | null, fileState: FileState | null): Promise<void> {
    if (fileState) this.#file = fileState;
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

  /** Called when a query finds the index damaged. */
  async replaceDamaged(error: unknown): Promise<void> {
    await this.#dropDamaged(error);
    this.#startOver();
  }

  async #dropDamaged(error: unknown): Promise<void> {
    this.#needs.log(`${this.path}: index unreadable, rebuilding (${reasonOf(error)})`);
    await this.#needs.store.drop(this.#status.file).catch(() => {});
  }

  #retryLater(): void {
    clearTimeout(this.#retry);
    this.#retry = setTimeout(() => {
      const { state } = this.#status;
      if (this.skipped || this.isClosed || (state !== 'waiting' && state !== 'failed')) return;
      this.#set({ state: 'queued' });
      this.queue();
    }, RETRY_MS);
    this.#retry.unref();
  }

  /** Cancels running tasks, and then closes the index or deletes it. */
  close(then: 'keep' | 'drop'): void {
    this.#closed.abort();
    clearTimeout(this.#retry);
    const { store } = this.#needs;
    const { file } = this.#status;
    this.#lane.run(() => (then === 'drop' ? store.drop(file) : store.close(file))).catch(() => {});
  }

  #set(fields: Partial<ModelIndexEntryStatus>): void {
    if (this.isClosed) return;
    this.#status = { ...this.#status, ...fields };
    this.#needs.tell();
  }
}

async function fileStateOf(path: string): Promise<FileState | null> {
  return stat(path).then(
    ({ size, mtimeMs }) => ({ size, mtimeMs }),
    () => null,
  );
}

/** Returns false if either state is unknown. */
function isSameFile(
  a: { readonly size: number | null; readonly mtimeMs: number | null } | null,
  b: FileState | null,
): boolean {
  return a !== null && b !== null && a.size === b.size && a.mtimeMs === b.mtimeMs;
}
