import { mkdir, readFile } from 'node:fs/promises';
import { dirname } from 'node:path';
import { replaceFile } from '../../files/replaceFile';

/*
 * pyRevit keeps its settings in an INI file that belongs to the user, so only the keys that Dolva needs may
 * change.
 */

export const ROUTES_HOST = '127.0.0.1';
export const ROUTES_PORT = 48884;
const ROUTES = { enabled: 'true', host: ROUTES_HOST, port: String(ROUTES_PORT), core_api: 'true' };

export interface RevitRoutes {
  readonly host: string | null;
  /** Null if the settings can't be read. */
  readonly port: number | null;
  readonly enabled: boolean;
  readonly coreApi: boolean;
}

const sectionIn = (line: string): string | null => /^\s*\[(.*)\]\s*$/.exec(line)?.[1]?.toLowerCase() ?? null;
const linesOf = (text: string) => text.split(/\r?\n/);

/** Returns the values of a section, keyed by their names in lower case. */
export function readIniSection(text: string, section: string): ReadonlyMap<string, string> {
  const values = new Map<string, string>();
  let current: string | null = null;
  for (const line of linesOf(text)) {
    const entry = line.trim();
    const equals = entry.indexOf('=');
    current = sectionIn(line) ?? current;
    if (current !== section.toLowerCase() || equals < 1 || /^[#;[]/.test(entry)) continue;
    values.set(entry.slice(0, equals).trim().toLowerCase(), entry.slice(equals + 1).trim());
  }
  return values;
}

/** Sets keys in a section. All other lines, and the spacing of the changed ones, stay as they are. */
export function setIniKeys(text: string, section: string, values: Readonly<Record<string, string>>): string {
  const lines = linesOf(text);
  const missing = new Map(Object.entries(values));
  const start = lines.findIndex((line) => sectionIn(line) === section.toLowerCase());
  if (start < 0) {
    if (lines.at(-1)?.trim() === '') lines.pop();
    if (text !== '') lines.push('');
    lines.push(`[${section}]`, ...entriesOf(missing), '');
  } else {
    const next = lines.findIndex((line, index) => index > start && sectionIn(line) !== null);
    const end = next < 0 ? lines.length : next;
    let last = start;
    for (let index = start + 1; index < end; index += 1) {
      const line = lines[index] ?? '';
      if (line.trim() !== '') last = index;
      const [, before = '', key = ''] = /^(\s*([^=#;\s][^=]*?)\s*=\s*)/.exec(line) ?? [];
      const wanted = [...missing].find(([name]) => name.toLowerCase() === key.toLowerCase());
      if (!wanted) continue;
      lines[index] = before + wanted[1];
      missing.delete(wanted[0]);
    }
    lines.splice(last + 1, 0, ...entriesOf(missing));
  }
  return lines.join(text.includes('\r\n') ? '\r\n' : '\n');
}

const entriesOf = (values: ReadonlyMap<string, string>) =>
  [...values].map(([key, value]) => `${key} = ${value}`);

/**
 * Whether a text from the settings names a folder. Paths may contain single or doubled backslashes, or
 * slashes.
 */
export function matchesFolder(text: string, folder: string): boolean {
  const plain = (path: string) => path.toLowerCase().replace(/\\+/g, '/');
  return plain(text).includes(plain(folder));
}

/** Returns how pyRevit serves other programs. Settings that can't be read count as turned off. */
export async function readRevitRoutes(configPath: string): Promise<RevitRoutes> {
  const text = await readFile(configPath, 'utf8').catch(() => null);
  if (text === null) return { host: null, port: null, enabled: false, coreApi: false };
  const values = readIniSection(text, 'routes');
  const isOn = (...keys: readonly string[]) => {
    const value = keys.map((key) => values.get(key)).find((found) => found !== undefined);
    return /^(true|1|yes|on)$/i.test(value ?? '');
  };
  const port = Number(values.get('port'));
  return {
    host: values.get('host') ?? null,
    port: Number.isFinite(port) && port > 0 ? port : ROUTES_PORT,
    enabled: isOn('enabled', 'status'),
    coreApi: isOn('core_api', 'coreapi'),
  };
}

/** Turns on pyRevit's server for Dolva. Returns null, or a warning if that failed. */
export async function enableRevitRoutes(configPath: string): Promise<string | null> {
  try {
    await mkdir(dirname(configPath), { recursive: true });
    // Latin-1 preserves every byte, whatever encoding the user's editor used.
    const text = await readFile(configPath, 'latin1').catch((error: NodeJS.ErrnoException) => {
      // If an existing file can't be read, an empty text would lead to overwriting its settings.
      if (error.code === 'ENOENT') return '';
      throw error;
    });
    const changed = setIniKeys(text, 'routes', ROUTES);
    if (changed !== text) await replaceFile(configPath, Buffer.from(changed, 'latin1'));
    return null;
  } catch (error) {
    const reason = error instanceof Error ? error.message : String(error);
    return `Could not write ${configPath} (${reason}). With the all-users pyRevit under Program Files, run Dolva once as administrator, or install pyRevit for your user only.`;
  }
}
