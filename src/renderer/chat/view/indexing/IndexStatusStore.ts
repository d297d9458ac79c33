import { createStore } from 'zustand/vanilla';
import type { ModelIndexStatus } from '../../../../shared/records/models';
import { onSignOut } from '../../../app/auth/resetAllStores';
import { installPlugin, type PluginInstallation } from './installPlugin';

/** Whether the user wants the models of a project to be indexed. `ask` while the offer is shown. */
export type IndexChoice = 'ask' | 'start' | 'skip';

type ByProject<Value> = Readonly<Record<string, Value>>;

interface IndexStatusData {
  readonly byProject: ByProject<ModelIndexStatus>;
  /** The user's choice by project. Missing for projects without one. */
  readonly choice: ByProject<IndexChoice>;
}

interface IndexStatusState extends IndexStatusData {
  set(status: ModelIndexStatus): void;
  /** Continues the index of a project that was just opened, or offers to create one. */
  open(projectId: string, roots: readonly string[]): Promise<void>;
  accept(projectId: string, roots: readonly string[]): Promise<void>;
  decline(projectId: string): void;
  start(projectId: string, roots: readonly string[]): Promise<void>;
  /** Opens the chat without waiting for the index of a model. */
  skip(projectId: string, path: string): Promise<void>;
  retry(projectId: string, path: string): Promise<void>;
  installPlugin(plugin: string): Promise<PluginInstallation>;
  subscribeIndexStatus(): void;
  reset(): void;
}

const EMPTY: IndexStatusData = { byProject: {}, choice: {} };

/** Progress of the core in indexing the models of each project. */
export const IndexStatusStore = createStore<IndexStatusState>()((set, get) => {
  let isSubscribed = false;
  const choose = (projectId: string, chosen: IndexChoice | undefined) =>
    set(({ choice: { [projectId]: _before, ...others } }) => ({
      choice: chosen ? { ...others, [projectId]: chosen } : others,
    }));

  return {
    ...EMPTY,
    set: (status) => set(({ byProject }) => ({ byProject: { ...byProject, [status.projectId]: status } })),

    async open(projectId, roots) {
      const chosen = () => get().choice[projectId];
      if (chosen() === 'skip') return;
      if (chosen() === 'start' || roots.length === 0) return get().start(projectId, roots);
      const offer = await dolva.models.indexOffer(projectId, roots);
      if (offer.indexing) return get().start(projectId, roots);
      // The user may have decided meanwhile.
      if (chosen() !== undefined && chosen() !== 'ask') return;
      choose(projectId, offer.declined ? 'skip' : offer.models > 0 ? 'ask' : undefined);
    },
    async accept(projectId, roots) {
      await get().start(projectId, roots);
      choose(projectId, 'start');
    },
    decline(projectId) {
      choose(projectId, 'skip');
      dolva.models.declineIndex(projectId).catch(() => {});
    },
    async start(projectId, roots) {
      const { startIndex, indexStatus } = dolva.models;
      get().set(await (roots.length > 0 ? startIndex(projectId, roots) : indexStatus(projectId)));
    },
    skip: async (projectId, path) => get().set(await dolva.models.skipIndex(projectId, path)),
    retry: async (projectId, path) => get().set(await dolva.models.retryIndex(projectId, path)),
    installPlugin,
    subscribeIndexStatus() {
      if (isSubscribed) return;
      isSubscribed = true;
      dolva.models.onIndexStatus(get().set);
    },
    reset: () => set(EMPTY),
  };
});

onSignOut('modelIndexes', () => IndexStatusStore.getState().reset());
