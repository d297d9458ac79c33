import { existsSync } from 'node:fs';
import { readdir } from 'node:fs/promises';
import { basename, dirname, join } from 'node:path';
import { archicadFolders, archicadProgram } from '../installs';
import type { ArchicadFacts } from '../parts';
import { codeOf, moveAddOn } from './addOnFiles';
import { addonFolder, type SetAsideAddon } from './installRecord';

/** An installed Archicad that the add-on is made for. */
export interface ArchicadTarget {
  readonly version: number;
  /** Null if no folder with add-ons was found. */
  readonly addOnsDir: string | null;
}

/** An add-on that can't be loaded beside Dolva's. */
export interface Conflict {
  readonly archicad: number;
  readonly path: string;
}

const OLDEST = 27;
const NEWEST = 30;
const CONFLICTING = /^TapirAddOn_AC\d+_(?:Mac\.bundle|Win\.apx)(?:\.dolva-disabled)?$/;
/** Earlier versions of the app switched add-ons off by this ending. */
const SWITCHED_OFF = /\.dolva-disabled$/;

/** One for each version, the oldest first. */
export async function archicadAddOnsFolders(
  machine: Pick<ArchicadFacts, 'platform' | 'env' | 'runProcess'>,
): Promise<readonly ArchicadTarget[]> {
  const targets = new Map<number, ArchicadTarget>();
  for (const { version, folder } of await archicadFolders(machine)) {
    if (version < OLDEST || version > NEWEST || targets.get(version)?.addOnsDir) continue;
    const addOnsDir = await addOnsFolderIn(folder);
    // An Archicad that was uninstalled may leave its folder behind.
    if (addOnsDir === null && !existsSync(archicadProgram(machine, folder))) continue;
    targets.set(version, { version, addOnsDir });
  }
  return [...targets.values()].sort((a, b) => a.version - b.version);
}

/** Finds the folder with add-ons by what it holds, in case a translated Archicad has another name for it. */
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

/** Those that are switched off come before the one that isn't. */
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
 * Says where it goes, and where it comes back to: one that was switched off comes back switched on, unless
 * another has that name. What was set aside before stays.
 */
export function placeAside(userData: string, { archicad, path }: Conflict): SetAsideAddon {
  const switchedOn = path.replace(SWITCHED_OFF, '');
  const from = existsSync(switchedOn) ? path : switchedOn;
  const place = join(addonFolder(userData), 'set-aside', `AC${archicad}`, basename(from));
  let to = place;
  for (let number = 2; existsSync(to); number += 1) to = `${place}.${number}`;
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

/** Answers those that are still aside, since their place is taken or can't be written to. */
export async function restoreAddOns(addons: readonly SetAsideAddon[]): Promise<readonly SetAsideAddon[]> {
  const left: SetAsideAddon[] = [];
  // The user knows the one that was set aside last.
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
