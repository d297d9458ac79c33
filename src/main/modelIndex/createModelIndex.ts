import type { ModelIndexStatus, ProjectIndexOffer } from '../../shared/records/models';
import { sameDocument } from '../cad/documents';
import type { ProjectRoots } from '../projectFolders/projectRoots';
import { createTaskQueue, type TaskQueue } from '../taskQueue';
import type { MainWindows } from '../windows';
import { type ModelIndex, modelIndexHandlers } from './modelIndex';
import { ProjectFolder, type ProjectManifest } from './projects/ProjectFolder';
import { ProjectIndex, type ProjectNeeds } from './projects/ProjectIndex';
import { createIndexPlugins, type PluginFacts } from './projects/plugins';
import { adapterForPath, scanProjectModels } from './projects/scanProjectModels';
import { within } from './projects/within';
import type { IndexApp } from './schema';
import type { IndexAdapter } from './session';
import { IndexStore, isDamaged } from './store/IndexStore';

const CHECK_MS = 8000;
const FRESH_MS = 30_000;
const LAST_CLOSE_MS = 5000;

export interface ModelIndexNeeds extends PluginFacts {
  readonly home: string;
  readonly windows: Pick<MainWindows, 'mainWindows'>;
  readonly projectRoots: Pick<ProjectRoots, 'get'>;
  /** A file is read by the first adapter that accepts it. */
  readonly adapters: readonly IndexAdapter[];
  readonly store?: IndexStore;
}

interface Project {
  readonly folder: ProjectFolder;
  /** Runs tasks that add or remove models one after another. */
  readonly lane: TaskQueue;
  /** Null until the project's index is first used. */
  index: ProjectIndex | null;
}

export function createModelIndex(facts: ModelIndexNeeds): ModelIndex {
  const { home, windows, projectRoots, adapters, platform, store = new IndexStore() } = facts;
  const plugins = createIndexPlugins(facts);
  const projects = new Map<string, Project>();
  /** Only one build runs at a time in the whole app, because each keeps a CAD program and the disk busy. */
  const builds = createTaskQueue();
  let check: NodeJS.Timeout | undefined;

  const projectOf = (id: string): Project => {
    const known = projects.get(id);
    if (known) return known;
    const project = { folder: new ProjectFolder(home, id), lane: createTaskQueue(), index: null };
    projects.set(id, project);
    return project;
  };
  const openIndexes = () => [...projects.values()].flatMap(({ index }) => index ?? []);
  const allEntries = () => openIndexes().flatMap(({ entries }) => entries);

  const tell = (status: ModelIndexStatus) => {
    for (const { page } of windows.mainWindows()) page.push('MODELS_INDEX_STATUS', status);
  };
  const statusOf = (id: string): ModelIndexStatus => {
    const { folder, index } = projectOf(id);
    return (
      index?.status() ?? { projectId: id, folder: folder.path, models: [], blocking: false, plugins: [] }
    );
  };
  const manifestOf = async ({ folder, index }: Project): Promise<ProjectManifest | null> =>
    index?.manifest ?? folder.readManifest();

  const openIndex = async (id: string, roots: readonly string[]): Promise<ProjectIndex> => {
    const project = projectOf(id);
    const needs: ProjectNeeds = {
      store,
      adapters,
      plugins,
      platform,
      tell,
      queue: (work) => void builds(work),
      addModels: (files) => addModels(id, files),
    };
    project.index ??= await ProjectIndex.open(needs, project.folder, roots);
    // Starts with the first index, since there is nothing to check before.
    check ??= setInterval(() => {
      for (const entry of allEntries()) {
        if (entry.isReady && !entry.isResting) void entry.sync(entry.adapter.app);
      }
    }, CHECK_MS).unref();
    return project.index;
  };

  const addModels = async (id: string, files?: readonly string[]): Promise<ModelIndexStatus> => {
    const project = projectOf(id);
    return project.lane(async () => {
      const roots = project.index?.manifest.roots ?? projectRoots.get(id);
      const manifest = await manifestOf(project);
      if (id !== '' && roots.length > 0 && manifest && manifest.indexing !== false) {
        await (await openIndex(id, roots)).add(files);
      }
      return statusOf(id);
    });
  };

  const withEntry = (id: string, path: string, act: 'skip' | 'retry' | 'rebuild') => {
    const index = projectOf(id).index;
    index?.entry(path)?.[act]();
    void index?.save();
    return statusOf(id);
  };

  const models: Omit<ModelIndex, 'handlers'> = {
    status: async (id) => statusOf(id),

    async offer(id, roots) {
      const manifest = await manifestOf(projectOf(id));
      if (!manifest) return { indexing: false, declined: true, models: 0 };
      const { indexing, models: known } = manifest;
      if (indexing === false) return { indexing: false, declined: true, models: known.length };
      const scan = () => scanProjectModels(adapters, roots, () => {});
      if (indexing === undefined) return { indexing: false, declined: false, models: (await scan()).length };
      return offerOfIndexed(manifest, scan);
    },

    async decline(id) {
      if (id === '') return;
      const project = projectOf(id);
      await project.lane(async () => {
        const { folder, index } = project;
        if (!index) {
          const manifest = (await folder.readManifest()) ?? folder.emptyManifest([]);
          await folder.writeManifest({ ...manifest, indexing: false });
          return;
        }
        await index.decline();
        project.index = null;
        tell(statusOf(id));
      });
    },

    index: (id, roots) =>
      projectOf(id).lane(async () => {
        await (await openIndex(id, roots)).index(roots);
        return statusOf(id);
      }),

    skip: async (id, path) => withEntry(id, path, 'skip'),
    retry: async (id, path) => withEntry(id, path, 'retry'),
    rebuild: async (id, path) => withEntry(id, path, 'rebuild'),

    addProjectModels: (id) => addModels(id),

    indexedModels: (id) =>
      (projects.get(id)?.index?.entries ?? []).map(({ path, status }) => ({
        projectId: id,
        path,
        file: status.file,
        status,
      })),

    findModels: (id) => scanProjectModels(adapters, projectRoots.get(id), () => {}),

    async projectIndexingOff(id) {
      const manifest = await manifestOf(projectOf(id));
      return !manifest || manifest.indexing === false;
    },

    async ensureFresh(id, path, timeoutMs = FRESH_MS) {
      const index = projects.get(id)?.index;
      const freshness = await index?.entry(path)?.freshen(timeoutMs);
      if (freshness) {
        const isGone = !freshness.live && (await index?.isGone(path)) === true;
        return isGone ? { ...freshness, isGone } : freshness;
      }
      return { model: path, revision: null, fresh: false, live: false, pending: [] };
    },

    async query(file, query) {
      try {
        return await store.query(file, query);
      } catch (error) {
        if (isDamaged(error)) {
          await allEntries()
            .find(({ status }) => status.file === file)
            ?.replaceDamaged(error);
        }
        throw error;
      }
    },

    meta: (file) => store.meta(file),

    async releasePluginHolds() {
      const open = [...projects.values()].filter(({ index }) => index);
      await Promise.all(open.map(({ lane, index }) => lane(async () => index?.releaseHolds())));
    },

    noteModelChanged(path, source) {
      for (const index of openIndexes()) void index.entry(path)?.sync(source);
    },

    letGo() {
      const held = allEntries().filter(({ link }) => link.hasBackground);
      if (held.length === 0) return null;
      for (const entry of held) entry.close('keep');
      const closed = Promise.all(held.map(({ link }) => link.close()));
      return within(closed, LAST_CLOSE_MS).then(() => {});
    },

    async stop() {
      clearInterval(check);
      await Promise.all([...openIndexes()].map((index) => index.close()));
      await store.stop();
    },
  };

  /**
   * Returns the offer for an indexed project. The user is asked again if installing a plugin would make more
   * of the models readable.
   */
  async function offerOfIndexed(
    manifest: ProjectManifest,
    scan: () => Promise<readonly string[]>,
  ): Promise<ProjectIndexOffer> {
    const lacking = new Set<IndexApp>();
    for (const { app } of adapters) {
      const plugin = await plugins.missingFor(app);
      if (plugin && plugins.installable(plugin)) lacking.add(app);
    }
    if (lacking.size === 0) return { indexing: true, declined: false, models: manifest.models.length };
    const files = await scan();
    const isWaiting = files.some((path) => {
      const app = adapterForPath(adapters, path)?.app;
      const isSkipped = manifest.models.some((model) => model.skipped && sameDocument(model.path, path));
      return app !== undefined && lacking.has(app) && !isSkipped;
    });
    return { indexing: !isWaiting, declined: false, models: files.length };
  }

  return { ...models, handlers: modelIndexHandlers(models) };
}
