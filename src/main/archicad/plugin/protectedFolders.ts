import { existsSync } from 'node:fs';
import { rm } from 'node:fs/promises';
import { basename, dirname, join } from 'node:path';
import { mayWriteInto } from '../../../shell/mayWriteInto';
import { causeOf } from '../../files/webReads';
import type { ArchicadFacts } from '../facts';
import { copyAddOn, isSameAddOn } from './addOnFiles';
import { changeAsAdministrator } from './administrator';
import { type ArchicadTarget, conflictsIn, placeAside } from './conflicts';
import { readAddonInstall, type SetAsideAddon, setAsideAddons, writeAddonInstall } from './installRecord';

type Machine = Pick<ArchicadFacts, 'env' | 'runProcess'>;

export interface InstallOptions {
  /** Whether add-ons that can't be loaded together with Dolva's are set aside. */
  readonly resolveConflicts: boolean;
  /** Whether the user has just requested the installation and therefore expects dialogs of the system. */
  readonly isUserAsking: boolean;
}

interface ProtectedInstall extends InstallOptions {
  readonly userData: string;
  /** Path of the add-on for each Archicad. */
  readonly files: ReadonlyMap<ArchicadTarget, string>;
  /** Paths of copies that earlier versions of the app put into the Add-Ons folders. */
  readonly earlierCopies: readonly string[];
}

/**
 * Makes all changes in folders that only administrators may write to on Windows, so that the user is asked
 * only once. The regular installation then finds them done.
 */
export async function installInProtectedFolders(
  machine: Machine,
  { userData, files, earlierCopies, resolveConflicts, isUserAsking }: ProtectedInstall,
): Promise<void> {
  const remove: string[] = [];
  const copies: { from: string; to: string }[] = [];
  const aside: { readonly path: string; readonly addon: SetAsideAddon }[] = [];
  try {
    for (const [target, file] of files) {
      const { addOnsDir } = target;
      if (addOnsDir === null || (await mayWriteInto(addOnsDir))) continue;
      const to = join(addOnsDir, basename(file));
      if (!(await isSameAddOn(file, to))) {
        copies.push({ from: file, to });
        if (existsSync(to)) remove.push(to);
      }
      const earlier = earlierCopies.filter((path) => dirname(path) === addOnsDir && path !== to);
      remove.push(...earlier);
      for (const conflict of resolveConflicts ? await conflictsIn([target]) : []) {
        if (earlier.includes(conflict.path)) continue;
        const addon = placeAside(userData, conflict);
        await copyAddOn(conflict.path, addon.to);
        aside.push({ path: conflict.path, addon });
        remove.push(conflict.path);
      }
    }
    if (remove.length + copies.length === 0) return;
    if (!isUserAsking) {
      throw new Error('Only an administrator can do that. Switch the plugin on in the settings to be asked.');
    }
    // The record is written before anything is removed, so that the add-ons can be restored even if the app
    // ends in between.
    const disabled = [...(await setAsideAddons(userData)), ...aside.map(({ addon }) => addon)];
    const before = await readAddonInstall(userData);
    await writeAddonInstall(userData, { copies: before?.copies ?? [], disabled });
    await changeAsAdministrator(machine, { remove, copies });
  } catch (error) {
    // An add-on that is still in its original folder must not count as set aside, so its copy is deleted.
    const kept = aside.filter(({ path }) => existsSync(path));
    await Promise.all(kept.map(({ addon }) => rm(addon.to, { force: true })));
    throw new Error(`Could not install Dolva’s Archicad plugin. ${causeOf(error).message}`);
  }
}

/**
 * Removes Dolva's add-ons from folders that only administrators may write to, and restores the add-ons that
 * were set aside there.
 */
export async function restoreProtectedFolders(
  machine: Machine,
  installed: readonly string[],
  disabled: readonly SetAsideAddon[],
): Promise<void> {
  const folders = new Set([...installed, ...disabled.map(({ from }) => from)].map((path) => dirname(path)));
  const isWritable = await Promise.all([...folders].map(mayWriteInto));
  const closed = [...folders].filter((_folder, index) => !isWritable[index]);
  const remove = installed.filter((path) => closed.includes(dirname(path)) && existsSync(path));
  const back = new Map<string, SetAsideAddon>();
  // If several add-ons had the same path, the one that was set aside last is restored: it is the one that the
  // user had most recently.
  for (const addon of disabled) {
    const isFree = remove.includes(addon.from) || !existsSync(addon.from);
    if (closed.includes(dirname(addon.from)) && isFree) back.set(addon.from, addon);
  }
  const copies = Array.from(back.values(), ({ from, to }) => ({ from: to, to: from }));
  if (remove.length + copies.length === 0) return;
  await changeAsAdministrator(machine, { remove, copies });
  await Promise.all(copies.map(({ from }) => rm(from, { force: true })));
}
