import { readdir } from 'node:fs/promises';
import { join } from 'node:path';
import { resolveDocuments } from '../../cad/documents';
import { withCloudEntries } from '../../files/cloudFiles';
import { extensionOf } from '../../files/paths';
import type { IndexAdapter } from '../session';

const MAX_ENTRIES = 1_000_000;

const SKIPPED_FOLDERS: ReadonlySet<string> = new Set([
  'node_modules',
  '.git',
  '.svn',
  '.dolva',
  '__pycache__',
  '.venv',
  'Backup',
  'backup',
  '$RECYCLE.BIN',
]);

export function isSkippedFolder(name: string): boolean {
  return name.startsWith('.') || SKIPPED_FOLDERS.has(name);
}

export function adapterForPath(adapters: readonly IndexAdapter[], path: string): IndexAdapter | null {
  const extension = extensionOf(path);
  return adapters.find((adapter) => adapter.extensions.includes(extension) && adapter.accepts(path)) ?? null;
}

/** Returns the models in some folders and their subfolders, sorted by path. */
export async function scanProjectModels(
  adapters: readonly IndexAdapter[],
  roots: readonly string[],
  log: (text: string) => void,
): Promise<readonly string[]> {
  const models = new Set<string>();
  let count = 0;

  const visit = async (folder: string): Promise<void> => {
    if (count > MAX_ENTRIES) return;
    const inside: string[] = [];
    // Folders that can't be read are skipped.
    const entries = await readdir(folder, { withFileTypes: true }).catch(() => []);
    count += entries.length;
    for (const entry of withCloudEntries(folder, entries)) {
      const path = join(folder, entry.name);
      if (!entry.isDirectory()) {
        if (adapterForPath(adapters, path)) models.add(path);
      } else if (!isSkippedFolder(entry.name)) inside.push(path);
    }
    for (const path of inside) await visit(path);
  };

  for (const root of roots) await visit(root);
  if (count > MAX_ENTRIES)
    log(`search stopped after ${MAX_ENTRIES} entries: later subfolders were not searched`);
  await resolveDocuments([...models]);
  return [...models].sort();
}
