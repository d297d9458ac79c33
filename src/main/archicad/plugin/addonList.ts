import { existsSync } from 'node:fs';
import { readdir, readFile } from 'node:fs/promises';
import { join, resolve } from 'node:path';
import { isRecord } from '../../../shared/isRecord';
import { parsedJson } from '../../../shared/parsedJson';
import { isWithinPath } from '../../files/paths';
import type { ProcessResult, RunProcess } from '../../os/process';

/*
 * On macOS, Archicad also loads the add-ons named by a list in the user's preferences. Each account can
 * change its own list, even if the Add-Ons folder belongs to another account.
 */

type Values = Readonly<Record<string, unknown>>;

const KEY = 'Add-On Manager';
const SCHEME = 'lan.null2://';
const PROGRAM_MS = 30_000;
/** Maximum size in bytes of Archicad's preferences, which hold far more than this list. */
const MAX_SETTINGS = 64 * 1024 * 1024;

const DEFAULTS: Values = {
  'Default Location': '%DEFAULT%',
  'Use Default Location': true,
  Disable: { 'Disable Number': 0 },
  'Manager Dialog': {
    HideLoadedAddons: true,
    HorizontalPosition: 100,
    HorizontalSize: 610,
    ShowAdvancedSettingsTab: false,
    ShowHiddenAddons: false,
    SortListBy: 3,
    VerticalPosition: 100,
    VerticalSize: 356,
  },
};

/** Returns the domain of an Archicad's preferences, or null if its folder doesn't identify it. */
export async function addonManagerPrefs(
  archicadFolder: string,
  preferencesFolder: string,
): Promise<string | null> {
  const about = await readFile(join(archicadFolder, 'ProductVersion.xml'), 'utf8').catch(() => '');
  const textIn = (name: string) => new RegExp(`<${name}\\b[^>]*>([^<]*)</${name}>`).exec(about)?.[1]?.trim();
  const postfix = textIn('prefspostfix');
  if (!postfix) return null;
  const isArm = /arm64/i.test(textIn('cpuarchitecture') ?? '');
  const computed = `com.graphisoft.AC${isArm ? '-ARM' : ''} ${postfix}`;
  if (existsSync(join(preferencesFolder, `${computed}.plist`))) return computed;
  const ending = ` ${postfix}.plist`;
  const names = await readdir(preferencesFolder).catch(() => []);
  const used = names.find(
    (name) =>
      name.endsWith(ending) && /^com\.graphisoft\.AC(?:-[a-z\d]+)?$/i.test(name.slice(0, -ending.length)),
  );
  return used?.slice(0, -'.plist'.length) ?? computed;
}

export interface AddonList {
  /** Returns null if the preferences have no list. */
  readAddonManagerPrefs(domain: string): Promise<Values | null>;
  /**
   * Adds the file to the list and removes all others from the same folder. Returns whether the list has
   * changed.
   */
  listInAddonManager(domain: string, file: string, folder: string): Promise<boolean>;
  /** Removes the files in the folder from the list. Returns whether the list has changed. */
  unlistAddonManager(domain: string, folder: string): Promise<boolean>;
  isListedInAddonManager(domain: string, file: string): Promise<boolean>;
  addonListHasEntriesIn(domain: string, folder: string): Promise<boolean>;
}

export function createAddonList(runProcess: RunProcess): AddonList {
  const run = (file: string, args: readonly string[], stdin?: string) =>
    runProcess({ file, args, stdin, timeoutMs: PROGRAM_MS, maxBuffer: MAX_SETTINGS });

  const read = async (domain: string): Promise<Values | null> => {
    const unreadable = (result: ProcessResult, program: string) =>
      new Error(`Could not read Archicad's settings (${domain}): ${failureOf(result, program)}`);
    const exported = await run('defaults', ['export', domain, '-']);
    if (exported.exit_code !== 0) throw unreadable(exported, 'defaults');
    const extract = (format: string) =>
      run('plutil', ['-extract', KEY, format, '-o', '-', '-'], exported.stdout);
    const asJson = await extract('json');
    if (asJson.exit_code === 0) {
      const list = parsedJson(asJson.stdout);
      if (isRecord(list)) return list;
      throw new Error(`Archicad's add-on list in ${domain} is not a dictionary.`);
    }
    if ((await extract('xml1')).exit_code === 0) {
      throw new Error(`Archicad's add-on list in ${domain} holds values Dolva does not read.`);
    }
    // An unreadable list must not count as missing: it would be replaced by a new list without the user's own
    // add-ons.
    if (exported.stdout.includes(`<key>${KEY}</key>`)) throw unreadable(asJson, 'plutil');
    return null;
  };

  const write = async (domain: string, list: Values): Promise<void> => {
    const result = await run('defaults', ['write', domain, KEY, propertyList(list)]);
    if (result.exit_code === 0) return;
    throw new Error(`Could not change Archicad's add-on list (${domain}): ${failureOf(result, 'defaults')}`);
  };

  return {
    readAddonManagerPrefs: read,
    async listInAddonManager(domain, file, folder) {
      const list = (await read(domain)) ?? {};
      const before = entriesOf(list);
      const after = [...before.filter((entry) => !isInside(entry, folder)), entryFor(resolve(file))];
      const isComplete = Object.keys(DEFAULTS).every((key) => key in list);
      if (isComplete && before.join('\n') === after.join('\n')) return false;
      await write(domain, { ...DEFAULTS, ...list, Include: included(after) });
      return true;
    },
    async unlistAddonManager(domain, folder) {
      const list = await read(domain);
      if (!list) return false;
      const before = entriesOf(list);
      const after = before.filter((entry) => !isInside(entry, folder));
      if (after.length === before.length) return false;
      await write(domain, { ...list, Include: included(after) });
      return true;
    },
    async isListedInAddonManager(domain, file) {
      return entriesOf(await read(domain)).some((entry) => pathIn(entry) === resolve(file));
    },
    async addonListHasEntriesIn(domain, folder) {
      return entriesOf(await read(domain)).some((entry) => isInside(entry, folder));
    },
  };
}

const failureOf = ({ stderr, exit_code }: ProcessResult, program: string) =>
  stderr.trim() || `${program} exited with ${exit_code}`;

function entriesOf(list: Values | null): readonly string[] {
  const include = list?.Include;
  if (!isRecord(include)) return [];
  const count = Number(include['Include Number']) || 0;
  const entries = Array.from({ length: count }, (_, index) => include[`#${index + 1}.`]);
  return entries.filter((entry) => typeof entry === 'string');
}

const included = (entries: readonly string[]): Values => ({
  'Include Number': entries.length,
  ...Object.fromEntries(entries.map((entry, index) => [`#${index + 1}.`, entry])),
});

function entryFor(path: string): string {
  // `encodeURIComponent` leaves these characters as they are, but Archicad expects them to be encoded.
  const encode = (text: string) =>
    encodeURIComponent(text).replace(
      /[!'()*]/g,
      (sign) => `%${sign.charCodeAt(0).toString(16).toUpperCase()}`,
    );
  return SCHEME + path.split('/').map(encode).join('/');
}

/** Returns null for an entry that doesn't contain a path. */
function pathIn(entry: string): string | null {
  if (!entry.startsWith(SCHEME)) return null;
  try {
    return resolve(decodeURIComponent(entry.slice(SCHEME.length)));
  } catch {
    return null;
  }
}

function isInside(entry: string, folder: string): boolean {
  const path = pathIn(entry);
  return path !== null && path !== resolve(folder) && isWithinPath(path, resolve(folder));
}

/** Returns a value as XML without the header of a property list, as `defaults` expects it. */
function propertyList(value: unknown): string {
  const escaped = (text: string) =>
    text.replace(/[&<>]/g, (sign) => ({ '&': '&amp;', '<': '&lt;', '>': '&gt;' })[sign] ?? sign);
  if (typeof value === 'boolean') return value ? '<true/>' : '<false/>';
  if (typeof value === 'number') {
    return Number.isInteger(value) ? `<integer>${value}</integer>` : `<real>${value}</real>`;
  }
  if (Array.isArray(value)) return `<array>${value.map(propertyList).join('')}</array>`;
  if (!isRecord(value)) return `<string>${escaped(String(value))}</string>`;
  const fields = Object.entries(value).map(
    ([key, field]) => `<key>${escaped(key)}</key>${propertyList(field)}`,
  );
  return `<dict>${fields.join('')}</dict>`;
}
