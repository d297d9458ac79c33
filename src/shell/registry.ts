import { execFile, spawnSync } from 'node:child_process';
import { existsSync, mkdtempSync, readFileSync, rm } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { decodeText } from '../shared/fileText';

const EXPORT_MS = 10_000;

/** The texts of a key in the Windows registry, keyed by the names of their values. */
export type RegistryTexts = ReadonlyMap<string, string>;

/** Runs a program until it ends, whether it succeeds or not. */
type Run = (program: {
  readonly file: string;
  readonly args: readonly string[];
  readonly timeoutMs: number;
}) => Promise<unknown>;

const runQuietly: Run = ({ file, args, timeoutMs }) =>
  new Promise((resolve) => {
    execFile(file, args, { windowsHide: true, timeout: timeoutMs }, resolve);
  });

/**
 * Returns a key and all keys below it as `reg export` writes them. Returns an empty text if the key doesn't exist,
 * or if no temporary file can be written, for example because the disk is full.
 */
export async function exportRegistry(key: string, run = runQuietly): Promise<string> {
  try {
    const { args, takeText } = prepareExport(key);
    await run({ file: 'reg', args, timeoutMs: EXPORT_MS });
    return takeText();
  } catch (error) {
    console.warn(`[shell] ${key} could not be read from the registry:`, error);
    return '';
  }
}

/** Like `exportRegistry`, but for callers that can't wait. Throws if no temporary file can be written. */
export function exportRegistrySync(key: string): string {
  const { args, takeText } = prepareExport(key);
  spawnSync('reg', args, { windowsHide: true, timeout: EXPORT_MS });
  return takeText();
}

/** Returns the texts of a key and of all keys below it, or none if the key doesn't exist. */
export async function readRegistry(run: Run, key: string): Promise<readonly RegistryTexts[]> {
  return (await exportRegistry(key, run)).split(/^\[/m).slice(1).map(textsIn);
}

/**
 * Prepares an export to a temporary file, because `reg` loses characters that the console doesn't support when
 * it prints.
 */
function prepareExport(key: string) {
  const folder = mkdtempSync(join(tmpdir(), 'dolva-registry-'));
  const file = join(folder, 'key.reg');
  const takeText = () => {
    const text = existsSync(file) ? decodeText(readFileSync(file)).text : '';
    // A virus scanner may still have the file open. The text is valid even if the file can't be deleted.
    rm(folder, { recursive: true, force: true, maxRetries: 5 }, () => {});
    return text;
  };
  return { args: ['export', key, file, '/y'], takeText };
}

function textsIn(section: string): RegistryTexts {
  const lines = section.matchAll(/^"(.+?)"="(.*)"\r?$/gm);
  return new Map(Array.from(lines, ([, name = '', text = '']) => [name, text.replace(/\\(.)/g, '$1')]));
}
