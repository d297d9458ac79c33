import { mkdtemp, readFile, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { decodeText } from '../../shared/fileText';
import type { RunProcess } from './process';

const EXPORT_MS = 10_000;

/** The texts of a key in the Windows registry, keyed by the names of their values. */
export type RegistryTexts = ReadonlyMap<string, string>;

/**
 * Returns the texts of a key and of all keys below it, or none if the key doesn't exist. They are exported to
 * a file, because `reg` loses characters that the console doesn't support when it prints.
 */
export async function readRegistry(runProcess: RunProcess, key: string): Promise<readonly RegistryTexts[]> {
  const folder = await mkdtemp(join(tmpdir(), 'dolva-registry-'));
  try {
    const file = join(folder, 'key.reg');
    await runProcess({ file: 'reg', args: ['export', key, file, '/y'], timeoutMs: EXPORT_MS });
    const exported = await readFile(file).catch(() => Buffer.alloc(0));
    return decodeText(exported).text.split(/^\[/m).slice(1).map(textsIn);
  } finally {
    await rm(folder, { recursive: true, force: true });
  }
}

function textsIn(section: string): RegistryTexts {
  const lines = section.matchAll(/^"(.+?)"="(.*)"\r?$/gm);
  return new Map(Array.from(lines, ([, name = '', text = '']) => [name, text.replace(/\\(.)/g, '$1')]));
}
