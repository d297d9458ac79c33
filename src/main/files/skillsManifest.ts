import { existsSync, readFileSync, rmSync } from 'node:fs';
import { join } from 'node:path';
import { compareText } from '../../shared/compareText';
import { fieldsOf, textOr } from '../../shared/read';
import { isSafeRelativePath } from './paths';
import { replaceFile } from './replaceFile';

/** Lists the scripts that are installed in a folder. */
export interface SkillsManifest {
  /** SHA-256 hashes of the files, keyed by path. */
  readonly files: ReadonlyMap<string, string>;
  /** Null if the service provided no version. */
  readonly scriptsVersion: string | null;
}

const placeOf = (folder: string) => join(folder, '.dolva-skills.json');

export function hasManifest(folder: string): boolean {
  return existsSync(placeOf(folder));
}

export function removeManifest(folder: string): void {
  rmSync(placeOf(folder), { force: true });
}

/** Reads the manifest of a folder. Without a readable manifest, no scripts are treated as installed. */
export function readManifest(folder: string): SkillsManifest {
  const { files, scripts_version } = contentOf(placeOf(folder));
  const entries = Object.entries(fieldsOf(files)).filter(
    (entry): entry is [string, string] => isSafeRelativePath(entry[0]) && typeof entry[1] === 'string',
  );
  return {
    files: new Map(entries),
    scriptsVersion: textOr(scripts_version, null),
  };
}

export async function writeManifest(
  folder: string,
  { files, scriptsVersion }: SkillsManifest,
): Promise<void> {
  const content = {
    version: 1,
    ...(scriptsVersion && { scripts_version: scriptsVersion }),
    files: Object.fromEntries([...files].sort(([a], [b]) => compareText(a, b))),
  };
  await replaceFile(placeOf(folder), Buffer.from(`${JSON.stringify(content, null, 2)}\n`));
}

function contentOf(path: string): Readonly<Record<string, unknown>> {
  try {
    const content: unknown = JSON.parse(readFileSync(path, 'utf8'));
    return fieldsOf(content);
  } catch {
    return {};
  }
}
