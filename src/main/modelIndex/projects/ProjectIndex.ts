import { resolve } from 'node:path';
import { setTimeout as wait } from 'node:timers/promises';
import { reasonOf } from '../../../node/reasonOf';
import type { ModelIndexStatus, PluginHold } from '../../../shared/records/models';
import { kindAt } from '../../../shell/kindAt';
import { DocumentMap } from '../../cad/DocumentMap';
import { documentKey, sameDocument } from '../../cad/documents';
import { extensionOf, isWithinPath } from '../../files/paths';
import { APP_PLUGINS, type IndexApp, type IndexPlugin, MODEL_INDEX_SCHEMA_VERSION } from '../schema';
import type { IndexAdapter } from '../session';
import type { IndexStore } from '../store/IndexStore';
import { ModelEntry } from './ModelEntry';
import type { ProjectFolder, ProjectManifest } from './ProjectFolder';
import type { IndexPlugins } from './plugins';
import { type ChangedModels, RootsWatch } from './RootsWatch';
import { adapterForPath, scanProjectModels } from './scanProjectModels';

const GONE_AGAIN_MS = 2000;

export interface ProjectNeeds {
  readonly store: IndexStore;
  readonly adapters: readonly IndexAdapter[];
  readonly plugins: IndexPlugins;
  readonly platform: NodeJS.Platform;
  tell(status: ModelIndexStatus): void;
  /** Runs the work when everything that was queued before has ended, for all projects. */
  queue(work: () => Promise<void>): void;
  /** Adds models when no other task is changing the project: the given files, or all in its folders. */
  addModels(files?: readonly string[]): Promise<unknown>;
}

/** Keeps the indexes of a project's models up to date. */
export class ProjectIndex {
  readonly #needs: ProjectNeeds;
  readonly #folder: ProjectFolder;
  readonly #entries = new DocumentMap<ModelEntry>();
  readonly #closed = new AbortController();
  #manifest: ProjectManifest;
  #watch: RootsWatch | null = null;

  private constructor(needs: ProjectNeeds, folder: ProjectFolder, manifest: ProjectManifest) {
    this.#needs = needs;
    this.#folder = folder;
    this.#manifest = manifest;
  }

  static async open(
    needs: ProjectNeeds,
    folder: ProjectFolder,
    roots: readonly string[],
  ): Promise<ProjectIndex> {
    await folder.make();
    const manifest = (await folder.readManifest()) ?? folder.emptyManifest(roots);
    const project = new ProjectIndex(needs, folder, { ...manifest, roots });
    await project.#forgetOutside();
    return project;
  }

  get manifest(): ProjectManifest {
    return this.#manifest;
  }

  get entries(): readonly ModelEntry[] {
    return this.#entries.values();
  }

  entry(path: string): ModelEntry | undefined {
    return this.#entries.get(path);
  }

  status(): ModelIndexStatus {
    const wanted = this.entries.filter(({ skipped }) => !skipped);
    return {
      projectId: this.#folder.projectId,
      folder: this.#folder.path,
      models: this.entries.map(({ status }) => status),
      blocking: wanted.some(({ gate, isReady }) => gate && !isReady),
      plugins: this.#holds(wanted),
    };
  }

  #holds(entries: readonly ModelEntry[]): readonly PluginHold[] {
    const held = entries.filter(({ status }) => status.state === 'plugin');
    const plugins = new Set(held.flatMap(({ adapter }) => APP_PLUGINS[adapter.app] ?? []));
    return [...plugins].map((plugin) => ({
      plugin,
      files: held.filter(({ adapter }) => APP_PLUGINS[adapter.app] === plugin).map(({ path }) => path),
      installable: this.#needs.plugins.installable(plugin),
    }));
  }

  /**
   * Indexes the models in these folders at the user's request. The chat waits for those that are found now.
   */
  async index(roots: readonly string[]): Promise<void> {
    this.#manifest = { ...this.#manifest, roots, indexing: true };
    const files = await this.#scan(roots);
    const added = await this.#addEntries(files, true);
    const found = new Set(files.map(documentKey));
    for (const entry of this.entries) {
      if (!found.has(documentKey(entry.path)) && (await isForgotten(entry.path, roots))) this.#forget(entry);
    }
    await this.#begin(this.entries, added, 'project opened');
  }

  /** Whether a model's file was deleted or renamed. */
  isGone(path: string): Promise<boolean> {
    return isGone(path, this.#manifest.roots);
  }

  /** Adds models. Without `files`, all folders are searched, and deleted models are removed. */
  async add(files?: readonly string[]): Promise<void> {
    if (!files) void this.#forgetGone();
    const added = await this.#addEntries(files ?? (await this.#scan(this.#manifest.roots)), false);
    await this.#begin(added, added, 'added while open');
  }

  async #begin(
    candidates: readonly ModelEntry[],
    added: readonly ModelEntry[],
    how: 'project opened' | 'added while open',
  ): Promise<void> {
    const due = candidates.filter(
      ({ skipped, status }) => !skipped && ['queued', 'stale', 'plugin'].includes(status.state),
    );
    const held = await this.#hold(due);
    if (how === 'project opened' || added.length > 0) await this.save();
    for (const { path, status } of added) this.#folder.log(`${path}: found (${how}): ${status.state}`);
    for (const entry of due) if (!held.has(entry)) entry.queue();
    this.#watchRoots();
    this.#tell();
  }

  #scan(folders: readonly string[]): Promise<readonly string[]> {
    return scanProjectModels(this.#needs.adapters, folders, (text) => this.#folder.log(text));
  }

  async #addEntries(files: readonly string[], gate: boolean): Promise<readonly ModelEntry[]> {
    const { store, adapters, queue } = this.#needs;
    const added: ModelEntry[] = [];
    for (const path of files) {
      const adapter = adapterForPath(adapters, path);
      if (!adapter || this.entry(path)) continue;
      const known = this.#manifest.models.find((model) => sameDocument(model.path, path)) ?? null;
      const entry = new ModelEntry(
        {
          store,
          log: (text) => this.#folder.log(text),
          tell: () => this.#tell(),
          save: () => this.save(),
          queue: (work) => queue(work),
          isHeld: async (candidate) => (await this.#hold([candidate])).size > 0,
        },
        adapter,
        { path, file: this.#folder.indexFile(path, known) },
        known,
        gate,
      );
      await entry.load(known, this.#manifest.schemaVersion);
      this.#entries.set(path, entry);
      added.push(entry);
    }
    return added;
  }

  /** Returns the models whose program lacks its plugin. Models with an existing index don't have to wait. */
  async #hold(entries: readonly ModelEntry[]): Promise<ReadonlySet<ModelEntry>> {
    const { plugins } = this.#needs;
    const missing = new Map<IndexApp, IndexPlugin | null>();
    const held = new Set<ModelEntry>();
    for (const entry of entries) {
      if (entry.status.state === 'stale') continue;
      const { app } = entry.adapter;
      if (!missing.has(app)) missing.set(app, await plugins.missingFor(app));
      let plugin = missing.get(app) ?? null;
      if (plugin && !plugins.installable(plugin)) {
        // A simulated program needs no plugin.
        if (await entry.isLive()) plugin = null;
        // The chat must not wait for a plugin that can't be installed.
        else entry.gate = false;
      }
      entry.hold(plugin, plugin ? plugins.holdMessage(plugin) : null);
      if (plugin) held.add(entry);
    }
    return held;
  }

  /** Called when a plugin has been installed. */
  async releaseHolds(): Promise<void> {
    const waiting = this.entries.filter(({ status }) => status.state === 'plugin');
    const held = await this.#hold(waiting);
    const released = waiting.filter((entry) => !held.has(entry));
    for (const entry of released) {
      if (entry.skipped) entry.gate = false;
      entry.skipped = false;
      this.#folder.log(`${entry.path}: plugin set up, indexing`);
      entry.queue();
    }
    if (released.length > 0) await this.save();
  }

  #watchRoots(): void {
    const { roots } = this.#manifest;
    if (this.#closed.signal.aborted || this.#watch?.roots.join('\n') === roots.join('\n')) return;
    this.#watch?.stop();
    const { adapters, platform } = this.#needs;
    this.#watch = new RootsWatch(platform, roots, {
      isModel: (path) => adapters.some(({ extensions }) => extensions.includes(extensionOf(path))),
      holdsModel: (folder) => this.entries.some(({ path }) => isWithinPath(path, folder)),
      changed: (changes) => void this.#takeChanges(changes),
      notWatched: (root, message) =>
        this.#folder.log(`${root}: not watched (${message}); new models are found when the project opens`),
    });
  }

  async #takeChanges({ files, folders, all }: ChangedModels): Promise<void> {
    if (all) await this.#needs.addModels();
    const paths = all ? this.entries.map(({ path }) => path) : [...files, ...(await this.#scan(folders))];
    const unknown: string[] = [];
    for (const path of new Set(paths)) {
      const entry = this.entry(path);
      // Not awaited, because the sync may be queued behind a long build.
      if (entry) void entry.sync('file');
      else if (await isThere(path)) unknown.push(path);
    }
    if (unknown.length > 0) await this.#needs.addModels(unknown);
    await this.#forgetGone();
  }

  /**
   * Removes models whose files were deleted. A file must be missing twice, because programs remove it for a
   * moment when they save.
   */
  async #forgetGone(): Promise<void> {
    const { signal } = this.#closed;
    const { roots } = this.#manifest;
    const missing: ModelEntry[] = [];
    for (const entry of this.entries) if (await isGone(entry.path, roots)) missing.push(entry);
    if (missing.length === 0) return;
    await wait(GONE_AGAIN_MS, undefined, { ref: false, signal }).catch(() => {});
    if (signal.aborted) return;
    let isChanged = false;
    for (const entry of missing) {
      if (entry.isClosed || !(await isGone(entry.path, roots))) continue;
      this.#forget(entry);
      this.#folder.log(`${entry.path}: gone from the project's folders, forgotten`);
      isChanged = true;
    }
    if (!isChanged) return;
    await this.save();
    this.#tell();
  }

  #forget(entry: ModelEntry): void {
    this.#entries.delete(entry.path);
    const models = this.#manifest.models.filter(({ path }) => !sameDocument(path, entry.path));
    this.#manifest = { ...this.#manifest, models };
    entry.close('drop');
  }

  /**
   * Removes models that are no longer in the project's folders. Folders and files may have been removed while
   * the project was closed.
   */
  async #forgetOutside(): Promise<void> {
    const { roots, models } = this.#manifest;
    if (roots.length === 0) return;
    const kept: (typeof models)[number][] = [];
    for (const model of models) {
      if (!(await isForgotten(model.path, roots))) kept.push(model);
      else await this.#needs.store.drop(this.#folder.indexFile(model.path, model)).catch(() => {});
    }
    const count = models.length - kept.length;
    if (count === 0) return;
    this.#manifest = { ...this.#manifest, models: kept };
    await this.#folder.writeManifest(this.#manifest).catch(() => {});
    this.#folder.log(`${count} model(s) no longer in the project's folders forgotten`);
  }

  async save(): Promise<void> {
    if (this.#closed.signal.aborted) return;
    // Models on a disconnected drive have no entry. Their stored data is kept unchanged.
    const absent = this.#manifest.models.filter(({ path }) => !this.entry(path));
    const present = this.entries.map((entry) => entry.manifest((file) => this.#folder.nameOfIndexFile(file)));
    this.#manifest = {
      ...this.#manifest,
      schemaVersion: MODEL_INDEX_SCHEMA_VERSION,
      models: [...present, ...absent],
    };
    await this.#write();
  }

  async decline(): Promise<void> {
    this.#manifest = { ...this.#manifest, indexing: false };
    await this.close();
  }

  async #write(): Promise<void> {
    try {
      await this.#folder.writeManifest(this.#manifest);
    } catch (error) {
      this.#folder.log(`project.json not written: ${reasonOf(error)}`);
    }
  }

  /**
   * Closes the indexes. Resolves when the manifest is written, since otherwise finished work would be
   * repeated at the next start.
   */
  close(): Promise<void> {
    const written = this.save();
    this.#closed.abort();
    this.#watch?.stop();
    for (const entry of this.entries) entry.close('keep');
    return written;
  }

  #tell(): void {
    if (!this.#closed.signal.aborted) this.#needs.tell(this.status());
  }
}

const isThere = async (path: string): Promise<boolean> => (await kindAt(path)) !== null;

const rootsOf = (path: string, roots: readonly string[]): readonly string[] =>
  roots.filter((root) => isWithinPath(resolve(path).toLowerCase(), resolve(root).toLowerCase()));

/**
 * Whether a file was deleted. False if its root folder is missing too, because then the drive may just be
 * disconnected.
 */
async function isGone(path: string, roots: readonly string[]): Promise<boolean> {
  if (await isThere(path)) return false;
  for (const root of rootsOf(path, roots)) if (await isThere(root)) return true;
  return false;
}

async function isForgotten(path: string, roots: readonly string[]): Promise<boolean> {
  return rootsOf(path, roots).length === 0 || isGone(path, roots);
}
