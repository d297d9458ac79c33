import type { ArchicadAddonStatus } from '../../records/cad';
import type { AddonVersion } from './link';

/** Build of the Archicad add-on that this release of Dolva requires. */
export const REQUIRED_ARCHICAD_PLUGIN = '1.7.4-dolva.8';

/** Versions of Archicad for which this release of Dolva has an add-on. */
export const OLDEST_ARCHICAD = 27;
export const NEWEST_ARCHICAD = 30;

/** First build of the add-on that supports each feature. */
export const ARCHICAD_PLUGIN_FEATURES = {
  elementDefaults: '1.7.4-dolva.3',
  openingDefaultsRestored: '1.7.4-dolva.3',
  librarySubtypes: '1.7.4-dolva.3',
  modelDefaults: '1.7.4-dolva.4',
  zoneRoofGeometry: '1.7.4-dolva.4',
  shellSkylightModify: '1.7.4-dolva.4',
  stretch: '1.7.4-dolva.4',
  viewFilters: '1.7.4-dolva.4',
  worksheetRename: '1.7.4-dolva.7',
} as const;

export type ArchicadPluginFeature = keyof typeof ARCHICAD_PLUGIN_FEATURES;

export interface AddOnVersion {
  readonly parts: readonly [major: number, minor: number, patch: number];
  /** Build number, which only Dolva's own builds of the add-on have. */
  readonly build: number | null;
}

function parseAddOnVersion(text: string): AddOnVersion | null {
  const found = /^(\d+)\.(\d+)\.(\d+)(?:-dolva\.(\d+))?$/.exec(text.trim());
  if (!found) return null;
  const [, major, minor, patch, build] = found;
  return {
    parts: [Number(major), Number(minor), Number(patch)],
    build: build === undefined ? null : Number(build),
  };
}

/**
 * Compares two versions; the result is negative if `a` is older. A text that isn't a version counts as older
 * than any version.
 */
export function compareAddOnVersions(a: string, b: string): number {
  const right = numbersOf(b);
  const differences = numbersOf(a).map((part, index) => part - (right[index] ?? 0));
  return differences.find((difference) => difference !== 0) ?? 0;
}

function numbersOf(text: string): readonly number[] {
  const version = parseAddOnVersion(text);
  return version ? [...version.parts, version.build ?? -1] : [-1, -1, -1, -1];
}

/** Determines whether an add-on is Dolva's own build, and whether it is recent enough. */
export function classifyArchicadPlugin(version: string): AddonVersion {
  const kind = typeof parseAddOnVersion(version)?.build === 'number' ? 'dolva' : 'tapir';
  return {
    version,
    kind,
    ok: kind === 'dolva' && compareAddOnVersions(version, REQUIRED_ARCHICAD_PLUGIN) >= 0,
  };
}

/** Returns what the user should do if the loaded add-on isn't the one that Dolva needs, or null. */
export function addonProblemText(addon: AddonVersion | null): string | null {
  if (addon?.ok) return null;
  const needed = REQUIRED_ARCHICAD_PLUGIN;
  if (!addon) return `Dolva's Archicad plugin (${needed}) is not loaded in this Archicad.`;
  return addon.kind === 'tapir'
    ? `This Archicad runs a different Archicad plugin (${addon.version}). Live editing and indexing need Dolva's Archicad plugin ${needed}: set it up in Settings → Plugins, then restart Archicad.`
    : `This Archicad runs Dolva's Archicad plugin ${addon.version}; ${needed} is needed. Update it in Settings → Plugins, then restart Archicad.`;
}

export function archicadPluginSupports(
  version: string | null | undefined,
  feature: ArchicadPluginFeature,
): boolean {
  if (!version || classifyArchicadPlugin(version).kind === 'tapir') return false;
  return compareAddOnVersions(version, ARCHICAD_PLUGIN_FEATURES[feature]) >= 0;
}

/** Returns the reason why the add-on can't rename a worksheet, and how to solve that. */
export function worksheetRenameMessage(hasMarker: boolean): string {
  const worksheet = hasMarker ? 'a worksheet that has a marker' : 'an independent worksheet';
  return `This Archicad plugin cannot rename ${worksheet}. Update it in Settings → Plugins, then restart Archicad.`;
}

/** Returns a message for the user that names the installed Archicads that are too new for Dolva, or null. */
export function newArchicadNote({
  enabled,
  tooNew,
}: Pick<ArchicadAddonStatus, 'enabled' | 'tooNew'>): string | null {
  if (!enabled || tooNew.length === 0) return null;
  const names = tooNew.map((version) => `Archicad ${version}`).join(' and ');
  return `This version of Dolva has no plugin for ${names} yet. Update Dolva to work there.`;
}
