import { existsSync } from 'node:fs';
import { mkdir, readdir, readFile } from 'node:fs/promises';
import { basename, join } from 'node:path';
import { REQUIRED_ARCHICAD_PLUGIN } from '../../../shared/cad/archicad/plugin';
import { isRecord } from '../../../shared/isRecord';
import { filledOr, recordsOf } from '../../../shared/read';
import { replaceFile } from '../../files/replaceFile';

/** The installation of the add-on for one Archicad. */
export interface AddonCopy {
  readonly archicad: number;
  /** Path of the file in Dolva's own folder. */
  readonly libraryPath: string;
  /** Path of the copy in the Add-Ons folder of this Archicad. */
  readonly addOnPath: string | null;
  /**
   * On macOS: domain of the preferences whose add-on list names the file in Dolva's folder. Used if the
   * Add-Ons folder can't be written to.
   */
  readonly listedIn: string | null;
}

/** Another vendor's add-on that was moved away because it conflicts with Dolva's. */
export interface SetAsideAddon {
  readonly archicad: number;
  readonly from: string;
  readonly to: string;
}

export interface AddonInstall {
  readonly copies: readonly AddonCopy[];
  readonly disabled: readonly SetAsideAddon[];
}

export const addonFolder = (userData: string) => join(userData, 'plugins', 'archicad');
export const libraryFolder = (userData: string) =>
  join(addonFolder(userData), `dolva-${REQUIRED_ARCHICAD_PLUGIN}`);

/** Returns null unless the required version is installed. */
export async function readAddonInstall(userData: string): Promise<AddonInstall | null> {
  const folder = libraryFolder(userData);
  const stored = await readStored(folder);
  const isCurrent = stored?.version === REQUIRED_ARCHICAD_PLUGIN && stored.libraryPath === folder;
  return isCurrent ? installIn(stored) : null;
}

export interface EarlierInstall extends AddonInstall {
  readonly folder: string;
}

/**
 * Returns the installations of earlier versions of the app. They also list add-ons that still have to be
 * restored.
 */
export async function earlierInstalls(userData: string): Promise<readonly EarlierInstall[]> {
  const parent = addonFolder(userData);
  const names = await readdir(parent).catch(() => []);
  const found = await Promise.all(
    names
      .filter((name) => /^(?:tapir|dolva)-/.test(name) && name !== basename(libraryFolder(userData)))
      .map(async (name) => {
        const stored = await readStored(join(parent, name));
        return stored ? [{ folder: join(parent, name), ...installIn(stored) }] : [];
      }),
  );
  return found.flat();
}

/** Returns all add-ons that were set aside and have not been restored yet. */
export async function setAsideAddons(userData: string): Promise<readonly SetAsideAddon[]> {
  const installs = [...(await earlierInstalls(userData)), await readAddonInstall(userData)];
  const addons = installs.flatMap((install) => install?.disabled ?? []).filter(({ to }) => existsSync(to));
  return [...new Map(addons.map((addon) => [addon.to, addon])).values()];
}

export async function writeAddonInstall(userData: string, install: AddonInstall): Promise<void> {
  const libraryPath = libraryFolder(userData);
  const { copies, disabled } = install;
  const stored = { version: REQUIRED_ARCHICAD_PLUGIN, libraryPath, copies, skillsUpdated: false, disabled };
  await mkdir(libraryPath, { recursive: true });
  await replaceFile(placeOf(libraryPath), Buffer.from(`${JSON.stringify(stored, null, 2)}\n`));
}

const placeOf = (folder: string) => join(folder, 'install.json');

async function readStored(folder: string): Promise<Readonly<Record<string, unknown>> | null> {
  try {
    const stored: unknown = JSON.parse(await readFile(placeOf(folder), 'utf8'));
    return isRecord(stored) ? stored : null;
  } catch {
    return null;
  }
}

function installIn({ copies, disabled }: Readonly<Record<string, unknown>>): AddonInstall {
  return {
    copies: recordsOf(copies).flatMap(({ archicad, libraryPath, addOnPath, listedIn }) =>
      typeof archicad === 'number' && typeof libraryPath === 'string' && existsSync(libraryPath)
        ? {
            archicad,
            libraryPath,
            addOnPath: typeof addOnPath === 'string' && existsSync(addOnPath) ? addOnPath : null,
            listedIn: filledOr(listedIn, null),
          }
        : [],
    ),
    disabled: recordsOf(disabled).flatMap(({ archicad, from, to }) =>
      typeof archicad === 'number' && typeof from === 'string' && typeof to === 'string'
        ? { archicad, from, to }
        : [],
    ),
  };
}
