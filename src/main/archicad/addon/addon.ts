import { REQUIRED_ARCHICAD_PLUGIN } from '../../../shared/cad/archicad/plugin';
import type { ArchicadAddonStatus } from '../../../shared/records/cad';
import { createPython } from '../../os/python';
import { createTaskQueue } from '../../taskQueue';
import type { ArchicadFacts, ArchicadInstances, LoadedAddon } from '../parts';
import { createAddonList } from './addonList';
import { type ArchicadTarget, archicadAddOnsFolders, conflictsIn } from './conflicts';
import { type AddonTools, installArchicadAddon, removeArchicadAddon } from './installAddon';
import {
  type AddonInstall,
  addonFolder,
  earlierInstalls,
  libraryFolder,
  readAddonInstall,
} from './installRecord';
import { createListChanges } from './listChanges';
import type { InstallOptions } from './protectedFolders';
import { ADDON_RELEASE, type AddonRelease } from './release';
import { createShapely } from './shapely';

/** Installs, updates and removes Dolva's add-on for Archicad. */
export interface ArchicadAddon {
  /** Returns the running instances of Archicad whose add-on responds. */
  loaded(): Promise<readonly LoadedAddon[]>;
  status(userData: string, enabled: boolean): Promise<ArchicadAddonStatus>;
  /** Installs the add-on. Rejects with a message for the user if that fails. */
  enable(options: {
    readonly userData: string;
    readonly resolveConflicts: boolean;
  }): Promise<ArchicadAddonStatus>;
  /** Removes the add-on where it replaced others. Rejects with a message for the user if that fails. */
  disable(options: { readonly userData: string }): Promise<ArchicadAddonStatus>;
  /** Updates the installation. Called when the app starts and the add-on is enabled. */
  start(options: { readonly userData: string }): Promise<void>;
}

export interface AddonOptions {
  readonly release?: AddonRelease;
  readonly fetch?: typeof fetch;
  readonly findTargets?: () => Promise<readonly ArchicadTarget[]>;
}

export function createArchicadAddon(
  facts: Pick<ArchicadFacts, 'platform' | 'home' | 'env' | 'runProcess'>,
  { archicadAddonsLoaded }: Pick<ArchicadInstances, 'archicadAddonsLoaded'>,
  {
    release = ADDON_RELEASE,
    fetch = globalThis.fetch,
    findTargets = () => archicadAddOnsFolders(facts),
  }: AddonOptions = {},
): ArchicadAddon {
  const { platform, home, env, runProcess } = facts;
  const list = createAddonList(runProcess);
  const changes = createListChanges(runProcess);
  const tools: AddonTools = { platform, home, env, runProcess, release, fetch, list, changes };
  const shapelyStatus = createShapely(runProcess, createPython(platform, env, runProcess));
  const inTurn = createTaskQueue();

  const statusOf = async (
    userData: string,
    enabled: boolean,
    install: AddonInstall | null,
  ): Promise<ArchicadAddonStatus> => {
    const copies = install?.copies ?? [];
    return {
      enabled,
      // A record without copies only lists the add-ons that were set aside before an installation failed.
      installed: copies.length > 0,
      version: REQUIRED_ARCHICAD_PLUGIN,
      libraryPath: libraryFolder(userData),
      copies: copies.map((copy) => ({
        ...copy,
        listWaiting: copy.listedIn !== null && changes.listChangeWaiting(copy.listedIn),
      })),
      skillsUpdated: false,
      conflicts: await conflictsIn(await findTargets()),
      loaded: [],
      error: null,
    };
  };

  const install = async (userData: string, options: InstallOptions): Promise<ArchicadAddonStatus> => {
    const status = await inTurn(async () => {
      const installed = await installArchicadAddon(tools, userData, await findTargets(), options);
      return statusOf(userData, true, installed);
    });
    return { ...status, shapely: await shapelyStatus() };
  };

  /** Replaces the installation of an earlier version of the app. Returns null if there is none. */
  const migrateAddonInstall = async (userData: string): Promise<ArchicadAddonStatus | null> => {
    const current = await readAddonInstall(userData);
    if (current && current.copies.length > 0) return null;
    const earlier = await earlierInstalls(userData);
    return earlier.length > 0 ? install(userData, { resolveConflicts: false, isUserAsking: false }) : null;
  };

  /**
   * Repeats changes to the lists of add-ons that were still waiting for Archicad to quit when the app ended.
   */
  const relistAddonManagerEntries = async (userData: string): Promise<void> => {
    if (platform !== 'darwin') return;
    const install = await readAddonInstall(userData);
    for (const { archicad, libraryPath, listedIn } of install?.copies ?? []) {
      if (!listedIn || (await list.isListedInAddonManager(listedIn, libraryPath))) continue;
      await changes.deferListChange(archicad, listedIn, () =>
        list.listInAddonManager(listedIn, libraryPath, addonFolder(userData)),
      );
    }
  };

  return {
    loaded: archicadAddonsLoaded,
    status: async (userData, enabled) => statusOf(userData, enabled, await readAddonInstall(userData)),
    enable: ({ userData, resolveConflicts }) => install(userData, { resolveConflicts, isUserAsking: true }),
    disable: ({ userData }) =>
      inTurn(async () => statusOf(userData, false, await removeArchicadAddon(tools, userData))),
    async start({ userData }) {
      const migrated = await migrateAddonInstall(userData);
      if (!migrated) {
        await inTurn(() => relistAddonManagerEntries(userData)).catch((error: unknown) =>
          console.error('[archicad] relist failed', error),
        );
      }
      const { error } = migrated?.shapely ?? (await shapelyStatus());
      if (error) console.error('[archicad] shapely:', error);
    },
  };
}
