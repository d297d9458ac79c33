import { existsSync } from 'node:fs';
import { readdir } from 'node:fs/promises';
import { basename, dirname, join } from 'node:path';
import { NEWEST_ARCHICAD, OLDEST_ARCHICAD } from '../../../shared/cad/archicad/plugin';
import type { ArchicadFacts } from '../facts';
import { archicadFolders, archicadProgram } from '../opening/installs';
import { codeOf, moveAddOn } from './addOnFiles';
import { addonFolder, type SetAsideAddon } from './installRecord';

/** An installed version of Archicad that the add-on supports. */
export interface ArchicadTarget {
  readonly version: number;
  /** Null if no folder with add-ons was found. */
  readonly addOnsDir: string | null;
}

/** Another add-on that can't be loaded together with Dolva's. */
export interface Conflict {
  readonly archicad: number;
  readonly path: string;
}

const CONFLICTING = /^TapirAddOn_AC\d+_(?:Mac\.bundle|Win\.apx)(?:\.dolva-disabled)?$/;
/** Suffix with which earlier versions of the app disabled other add-ons. */
const SWITCHED_OFF = /\.dolva-disabled$/;

/** Returns one target for each installed version, the oldest first. */
export async function archicadAddOnsFolders(
  machine: Pick<ArchicadFacts, 'platform' | 'env' | 'runProcess'>,
): Promise<readonly ArchicadTarget[]> {
  const targets = new Map<number, ArchicadTarget>();
  for (const { version, folder } of await archicadFolders(machine)) {
    if (version < OLDEST_ARCHICAD || version > NEWEST_ARCHICAD || targets.get(version)?.addOnsDir) continue;
    const addOnsDir = await addOnsFolderIn(folder);
    // An uninstalled Archicad may leave its folder behind.
    if (addOnsDir === null && !existsSync(archicadProgram(machine, folder))) continue;
    targets.set(version, { version, addOnsDir });
  }
  return [...targets.values()].sort((a, b) => a.version - b.version);
}

/** Finds the folder with add-ons by its content, because a localized Archicad may use another name for it. */
async function addOnsFolderIn(folder: string): Promise<string | null> {
  const usual = join(folder, 'Add-Ons');
  if (existsSync(usual)) return usual;
  for (const { name } of (await entriesOf(folder)).filter((entry) => entry.isDirectory())) {
    const inside = await entriesOf(join(folder, name));
    const groups = inside.filter((entry) => entry.isDirectory());
    const below = await Promise.all(groups.map((group) => entriesOf(join(folder, name, group.name))));
    if ([inside, ...below].flat().some((entry) => entry.name.endsWith('.apx'))) return join(folder, name);
  }
  return null;
}

const entriesOf = (folder: string) => readdir(folder, { withFileTypes: true }).catch(() => []);

/** Returns the conflicting add-ons. Disabled ones come before enabled ones. */
export async function conflictsIn(targets: readonly ArchicadTarget[]): Promise<readonly Conflict[]> {
  const found = await Promise.all(
    targets.map(async ({ version, addOnsDir }) => {
      const names = addOnsDir === null ? [] : await readdir(addOnsDir).catch(() => []);
      return names
        .filter((name) => CONFLICTING.test(name))
        .sort()
        .reverse()
        .map((name) => ({ archicad: version, path: join(addOnsDir ?? '', name) }));
    }),
  );
  return found.flat();
}

/**
 * Returns where an add-on is moved to, and where it is restored to later. A disabled add-on is restored as
 * enabled unless another file has that name. Add-ons that were set aside earlier are never overwritten.
 */
export function placeAside(userData: string, { archicad, path }: Conflict): SetAsideAddon {
  const switchedOn = path.replace(SWITCHED_OFF, '');
  const from = existsSync(switchedOn) ? path : switchedOn;
  const target = join(addonFolder(userData), 'set-aside', `AC${archicad}`, basename(from));
  let to = target;
  for (let number = 2; existsSync(to); number += 1) to = `${target}.${number}`;
  return { archicad, from, to };
}

export async function setAside({ path }: Conflict, { to }: SetAsideAddon): Promise<void> {
  try {
    await moveAddOn(path, to);
  } catch (error) {
    console.error('[archicad] could not put an add-on aside', path, error);
    const code = codeOf(error);
    throw new Error(
      `Could not put the other Archicad plugin aside (in ${dirname(path)})${code ? `: ${code}` : ''}.`,
    );
  }
}

/** Returns the add-ons that could not be restored, because their path is taken or can't be written to. */
export async function restoreAddOns(addons: readonly SetAsideAddon[]): Promise<readonly SetAsideAddon[]> {
  const left: SetAsideAddon[] = [];
  // Starts with the add-on that was set aside last, because it is the one that the user had most recently.
  for (const addon of addons.toReversed()) {
    const { from, to } = addon;
    if (!existsSync(to)) continue;
    if (existsSync(from)) {
      left.unshift(addon);
      continue;
    }
    try {
      await moveAddOn(to, from);
    } catch (error) {
      console.error('[archicad-addon] could not restore', from, error);
      left.unshift(addon);
    }
  }
  return left;
}
