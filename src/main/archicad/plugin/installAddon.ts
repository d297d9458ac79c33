import { existsSync } from 'node:fs';
import { rm } from 'node:fs/promises';
import { basename, dirname, join } from 'node:path';
import { NEWEST_ARCHICAD } from '../../../shared/cad/archicad/plugin';
import { causeOf } from '../../files/webReads';
import type { ArchicadFacts } from '../facts';
import { codeOf, isSameAddOn, removeAddOn, replaceAddOn } from './addOnFiles';
import { type AddonList, addonManagerPrefs } from './addonList';
import { type ArchicadTarget, conflictsIn, placeAside, restoreAddOns, setAside } from './conflicts';
import {
  type AddonCopy,
  type AddonInstall,
  addonFolder,
  earlierInstalls,
  libraryFolder,
  readAddonInstall,
  setAsideAddons,
  writeAddonInstall,
} from './installRecord';
import type { ListChanges } from './listChanges';
import { type InstallOptions, installInProtectedFolders, restoreProtectedFolders } from './protectedFolders';
import { type AddonSource, fetchAddonBundle } from './release';

export interface AddonTools extends AddonSource, Pick<ArchicadFacts, 'home' | 'env'> {
  readonly list: AddonList;
  readonly changes: ListChanges;
}

const XATTR_MS = 30_000;
/** Target if no Archicad is installed: the newest add-on is then only kept in Dolva's own folder. */
const WITHOUT_ARCHICAD: ArchicadTarget = { version: NEWEST_ARCHICAD, addOnsDir: null };

/**
 * Installs the add-on for each Archicad. All files are downloaded before anything is changed. The versions of
 * Archicad are then changed one after the other, and a version for which that fails keeps the add-ons that it
 * has.
 */
export async function installArchicadAddon(
  tools: AddonTools,
  userData: string,
  found: readonly ArchicadTarget[],
  options: InstallOptions,
): Promise<AddonInstall> {
  if (tools.platform !== 'darwin' && tools.platform !== 'win32') {
    throw new Error('The Archicad plugin can be installed on macOS and Windows.');
  }
  const library = libraryFolder(userData);
  const targets = found.length > 0 ? found : [WITHOUT_ARCHICAD];
  const files = new Map<ArchicadTarget, string>();
  for (const target of targets) {
    const file = await fetchAddonBundle(tools, library, target.version);
    await clearQuarantine(tools, file);
    files.set(target, file);
  }

  const earlier = await earlierInstalls(userData);
  const earlierCopies = earlier.flatMap(({ copies }) => copies.flatMap(({ addOnPath }) => addOnPath ?? []));
  if (tools.platform === 'win32') {
    await installInProtectedFolders(tools, { ...options, userData, files, earlierCopies });
  }
  let disabled = await setAsideAddons(userData);
  const copies: AddonCopy[] = [];
  for (const [target, file] of files) {
    const conflicts = options.resolveConflicts ? await conflictsIn([target]) : [];
    const before = disabled;
    try {
      for (const conflict of conflicts) {
        if (earlierCopies.includes(conflict.path)) continue;
        const addon = placeAside(userData, conflict);
        disabled = [...disabled, addon];
        // The record is written before the add-on is moved, so that it can be restored even if the app ends
        // in between.
        await writeAddonInstall(userData, { copies, disabled });
        await setAside(conflict, addon);
      }
      copies.push(await placeCopy(tools, userData, target, file));
    } catch (error) {
      if (disabled !== before) {
        const back = await restoreAddOns(disabled.slice(before.length));
        await writeAddonInstall(userData, { copies, disabled: [...before, ...back] });
      }
      throw error;
    }
  }
  await writeAddonInstall(userData, { copies, disabled });

  const current = new Set(copies.map(({ addOnPath }) => addOnPath));
  const left = earlierCopies.filter((path) => !current.has(path)).map(removeAddOn);
  const folders = earlier.map(({ folder }) => rm(folder, { recursive: true, force: true }));
  await Promise.allSettled([...left, ...folders]);
  return { copies, disabled };
}

/** Removes the add-on where it replaced others, and restores those. Elsewhere it stays installed. */
export async function removeArchicadAddon(tools: AddonTools, userData: string): Promise<AddonInstall | null> {
  const { list, changes } = tools;
  const install = await readAddonInstall(userData);
  const disabled = await setAsideAddons(userData);
  if (disabled.length === 0) return install;
  const earlier = await earlierInstalls(userData);
  const copies = [install, ...earlier].flatMap((one) => one?.copies ?? []);
  if (tools.platform === 'win32') {
    const installed = copies.flatMap(({ addOnPath }) => addOnPath ?? []);
    await restoreProtectedFolders(tools, [...new Set(installed)], disabled);
  }
  const kept = new Set<string>();
  for (const { archicad, addOnPath, listedIn } of copies) {
    if (addOnPath) {
      await removeAddOn(addOnPath).catch((error: Error) => {
        kept.add(addOnPath);
        // Two conflicting add-ons would prevent each other from loading.
        if (!disabled.some((addon) => addon.archicad === archicad)) return;
        throw new Error(
          `Could not remove Dolva’s Archicad plugin from ${dirname(addOnPath)}. ${error.message}`,
        );
      });
    }
    if (listedIn) {
      await changes
        .deferListChange(archicad, listedIn, () => list.unlistAddonManager(listedIn, addonFolder(userData)))
        .catch((error: unknown) => console.error('[archicad-addon] could not unlist', listedIn, error));
    }
  }
  const back = await restoreAddOns(disabled);
  if (!install) return null;
  const left: AddonInstall = {
    copies: install.copies.map((copy) => ({
      ...copy,
      addOnPath: copy.addOnPath && kept.has(copy.addOnPath) ? copy.addOnPath : null,
      listedIn: null,
    })),
    disabled: back,
  };
  await writeAddonInstall(userData, left);
  return left;
}

async function placeCopy(
  tools: AddonTools,
  userData: string,
  target: ArchicadTarget,
  file: string,
): Promise<AddonCopy> {
  const { version, addOnsDir } = target;
  const { platform, home, list, changes } = tools;
  const copy: AddonCopy = { archicad: version, libraryPath: file, addOnPath: null, listedIn: null };
  if (target === WITHOUT_ARCHICAD) return copy;
  if (addOnsDir === null) {
    throw new Error(
      `Archicad ${version} has no folder with add-ons that Dolva could find. Copy ${file} into the folder from which it loads add-ons.`,
    );
  }
  const addOnPath = join(addOnsDir, basename(file));
  const domain =
    platform === 'darwin'
      ? await addonManagerPrefs(dirname(addOnsDir), join(home, 'Library', 'Preferences'))
      : null;
  const ours = addonFolder(userData);
  try {
    // Another account may have installed the same file for all users.
    if (!(await isSameAddOn(file, addOnPath))) await replaceAddOn(file, addOnPath);
  } catch (error) {
    const isRefused = ['EACCES', 'EPERM'].includes(codeOf(error) ?? '');
    if (domain === null || !isRefused) {
      const reason = isRefused
        ? `This account may not write there. Let an administrator copy ${file} into that folder, then switch the plugin on again.`
        : causeOf(error).message;
      throw new Error(`Could not copy Dolva's Archicad plugin into ${addOnsDir}. ${reason}`);
    }
    if (existsSync(addOnPath)) {
      throw new Error(
        `Archicad ${version}'s Add-Ons folder (${addOnsDir}) has an earlier copy of Dolva's Archicad plugin, and this macOS account cannot replace or remove it (the folder usually belongs to the account that installed Archicad). Remove ${basename(file)} from that folder with that account or an administrator, then install again.`,
      );
    }
    await changes.deferListChange(version, domain, () => list.listInAddonManager(domain, file, ours));
    return { ...copy, listedIn: domain };
  }
  await clearQuarantine(tools, addOnPath);
  if (domain !== null) await unlist(tools, version, domain, ours);
  return { ...copy, addOnPath };
}

/** Removes the add-on from the list in the preferences, because Archicad would otherwise load it twice. */
async function unlist({ list, changes }: AddonTools, version: number, domain: string, folder: string) {
  try {
    const isListed = changes.listChangeWaiting(domain) || (await list.addonListHasEntriesIn(domain, folder));
    if (!isListed) return;
    await changes.deferListChange(version, domain, () => list.unlistAddonManager(domain, folder));
  } catch (error) {
    console.error('[archicad] could not read the add-on list', domain, error);
  }
}

/**
 * Removes the mark for downloaded files. macOS would otherwise ask the user about the add-on, and Archicad
 * can't respond to that.
 */
async function clearQuarantine({ platform, runProcess }: AddonTools, path: string): Promise<void> {
  if (platform !== 'darwin') return;
  await runProcess({
    file: 'xattr',
    args: ['-dr', 'com.apple.quarantine', path],
    timeoutMs: XATTR_MS,
  });
}
