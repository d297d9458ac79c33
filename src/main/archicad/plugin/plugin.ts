import { NEWEST_ARCHICAD, REQUIRED_ARCHICAD_PLUGIN } from '../../../shared/cad/archicad/plugin';
import type { ArchicadAddonStatus } from '../../../shared/records/cad';
import { mayWriteInto } from '../../../shell/mayWriteInto';
import { createPython } from '../../os/python';
import { createTaskQueue } from '../../taskQueue';
import type { ArchicadFacts } from '../facts';
import type { ArchicadInstances, LoadedAddon } from '../instances';
import { installedArchicads } from '../opening/installs';
import { createAddonList } from './addonList';
import { type ArchicadTarget, archicadAddOnsFolders, conflictsIn } from './conflicts';
import { type AddonTools, installArchicadAddon, removeArchicadAddon } from './installAddon';
import {
  type AddonCopy,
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

/** Whether this Archicad loads one of the copies. */
const hasAddon = (copies: readonly AddonCopy[], { version }: ArchicadTarget): boolean =>
  copies.some(
    ({ archicad, addOnPath, listedIn }) => archicad === version && (addOnPath !== null || listedIn !== null),
  );

/** Installs, updates and removes Dolva's add-on for Archicad. */
export interface ArchicadPlugin {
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
  upgrade(options: { readonly userData: string }): Promise<void>;
}

export interface AddonOptions {
  readonly release?: AddonRelease;
  readonly fetch?: typeof fetch;
  readonly findTargets?: () => Promise<readonly ArchicadTarget[]>;
}

export function createArchicadPlugin(
  facts: Pick<ArchicadFacts, 'platform' | 'home' | 'env' | 'runProcess'>,
  { archicadAddonsLoaded }: Pick<ArchicadInstances, 'archicadAddonsLoaded'>,
  {
    release = ADDON_RELEASE,
    fetch = globalThis.fetch,
    findTargets = () => archicadAddOnsFolders(facts),
  }: AddonOptions = {},
): ArchicadPlugin {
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
    const [targets, installed] = await Promise.all([findTargets(), installedArchicads(facts)]);
    return {
      enabled,
      // A record without copies only lists the add-ons that were set aside before an installation failed.
      installed: copies.length > 0 && targets.every((target) => hasAddon(copies, target)),
      version: REQUIRED_ARCHICAD_PLUGIN,
      libraryPath: libraryFolder(userData),
      copies: copies.map((copy) => ({
        ...copy,
        listWaiting: copy.listedIn !== null && changes.listChangeWaiting(copy.listedIn),
      })),
      skillsUpdated: false,
      conflicts: await conflictsIn(targets),
      tooNew: installed.map(({ version }) => version).filter((version) => version > NEWEST_ARCHICAD),
      loaded: [],
      error: null,
    };
  };

  const install = async (
    userData: string,
    options: InstallOptions,
    targets?: readonly ArchicadTarget[],
  ): Promise<ArchicadAddonStatus> => {
    const status = await inTurn(async () => {
      const installed = await installArchicadAddon(
        tools,
        userData,
        targets ?? (await findTargets()),
        options,
      );
      return statusOf(userData, true, installed);
    });
    return { ...status, shapely: await shapelyStatus() };
  };

  /**
   * Whether the add-on can be added to an Archicad without asking the user. Next to a conflicting add-on,
   * neither of the two would load.
   */
  const acceptsAddon = async (target: ArchicadTarget): Promise<boolean> => {
    if (target.addOnsDir === null || (await conflictsIn([target])).length > 0) return false;
    // On macOS, an add-on can also be loaded from another folder.
    return platform === 'darwin' || mayWriteInto(target.addOnsDir);
  };

  /**
   * Replaces the installation of an earlier version of the app, and adds the add-on to each Archicad that was
   * installed since. Returns null if there was nothing to do.
   */
  const updateAddonInstall = async (userData: string): Promise<ArchicadAddonStatus | null> => {
    const options: InstallOptions = { resolveConflicts: false, isUserAsking: false };
    const { copies = [] } = (await readAddonInstall(userData)) ?? {};
    if (copies.length === 0) {
      const earlier = await earlierInstalls(userData);
      return earlier.length > 0 ? install(userData, options) : null;
    }
    const present: ArchicadTarget[] = [];
    const added: ArchicadTarget[] = [];
    for (const target of await findTargets()) {
      if (hasAddon(copies, target)) present.push(target);
      else if (await acceptsAddon(target)) added.push(target);
    }
    return added.length > 0 ? install(userData, options, [...present, ...added]) : null;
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
    async upgrade({ userData }) {
      let updated: ArchicadAddonStatus | null = null;
      try {
        updated = await updateAddonInstall(userData);
      } finally {
        // Also after a failure, such as a download without a connection.
        if (!updated) {
          await inTurn(() => relistAddonManagerEntries(userData)).catch((error: unknown) =>
            console.error('[archicad] relist failed', error),
          );
        }
      }
      const { error } = updated?.shapely ?? (await shapelyStatus());
      if (error) console.error('[archicad] shapely:', error);
    },
  };
}
