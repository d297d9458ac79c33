import { type FileHandle, open, readdir, stat } from 'node:fs/promises';
import { join } from 'node:path';
import { realPathOf } from '../../../node/realPathOf';
import { looksBinary } from '../../../shared/fileText';
import { holdsSecrets } from '../../../shared/holdsSecrets';
import type {
  ProjectListing,
  ProjectListingEntry,
  ProjectListingRequest,
} from '../../../shared/records/tools';
import { isOnlyInCloud, withCloudEntries } from '../../files/cloudFiles';
import { extensionOf } from '../../files/paths';
import { decodeUserText } from '../../files/systemText';
import { byName, isHidden, leftOutFolders, manifestEntryCost, TEXT_EXTENSIONS } from './fileRules';
import { OrderedApplyQueue } from './OrderedApplyQueue';
import { ReadBufferPool } from './ReadBufferPool';

const MAX_ENTRIES = 5000;
const MAX_BYTES = 2 * 1024 * 1024;
const MAX_BINARY_SIZE = 50 * 1024 * 1024;
const PREVIEW_LENGTH = 2000;

interface Found {
  readonly entry?: ProjectListingEntry;
  readonly skipped?: number;
}

const SKIPPED: Found = { skipped: 1 };

/** Lists the files and folders of a project, always in the same order and within the given limits. */
export async function indexProjectSources({
  sources,
  max_entries: maxEntries = MAX_ENTRIES,
  max_bytes: maxBytes = MAX_BYTES,
}: ProjectListingRequest): Promise<ProjectListing> {
  const entries: ProjectListingEntry[] = [];
  let skipped = 0;
  let truncated = false;
  let bytes = '[]'.length;

  const results = new OrderedApplyQueue<Found>((found) => {
    if (truncated) return;
    skipped += found.skipped ?? 0;
    if (!found.entry) return;
    const cost = manifestEntryCost(found.entry);
    truncated = entries.length >= maxEntries || bytes + cost > maxBytes;
    if (truncated) return;
    entries.push(found.entry);
    bytes += cost;
  });
  const add = (found: Found) => results.add(Promise.resolve(found));

  const pool = new ReadBufferPool(12, 8192);
  const addFile = async (path: string, realSource: string) => {
    const slot = await pool.acquire();
    results.add(readFileEntry(path, realSource, pool.buffer(slot)).finally(() => pool.release(slot)));
  };

  const walk = async (folder: string, realSource: string): Promise<void> => {
    add({ entry: { path: folder, kind: 'folder', size: 0, ext: '' } });
    const children = await readdir(folder, { withFileTypes: true }).catch(() => null);
    if (!children) return add(SKIPPED);
    const isLeftOut = leftOutFolders(folder, children);
    for (const child of withCloudEntries(folder, children).sort(byName)) {
      if (truncated) return;
      const path = join(folder, child.name);
      const isSkipped = child.isDirectory() && isLeftOut(child.name);
      if (isSkipped || isHidden(child.name) || child.isSymbolicLink()) add(SKIPPED);
      else if (child.isDirectory()) await walk(path, realSource);
      else if (child.isFile()) await addFile(path, realSource);
    }
  };

  for (const { path, kind } of sources) {
    if (truncated) break;
    const realSource = await realPathOf(path).catch(() => path);
    if (kind === 'folder') await walk(path, realSource);
    else await addFile(path, realSource);
  }
  await results.drain();
  return { generated_at: new Date().toISOString(), entries, truncated, skipped };
}

async function readFileEntry(path: string, realSource: string, buffer: Buffer): Promise<Found> {
  const facts = await stat(path).catch(() => null);
  if (!facts) return SKIPPED;
  const ext = extensionOf(path);
  const isText = ext === '' || TEXT_EXTENSIONS.has(ext);
  if (!isText && facts.size > MAX_BINARY_SIZE) return SKIPPED;
  const entry = { path, kind: 'file', size: facts.size, ext };
  const preview =
    isText && facts.size > 0 && !holdsSecrets(path) && !isOnlyInCloud(facts, realSource)
      ? await readPreview(path, buffer)
      : undefined;
  return { entry: preview === undefined ? entry : { ...entry, preview } };
}

/** Returns the beginning of a text file, or undefined if the file can't be read or contains no text. */
async function readPreview(path: string, buffer: Buffer): Promise<string | undefined> {
  let file: FileHandle | undefined;
  try {
    file = await open(path);
    const { bytesRead } = await file.read(buffer, 0, buffer.length, 0);
    const bytes = buffer.subarray(0, bytesRead);
    if (looksBinary(bytes)) return undefined;
    const text = decodeUserText(bytes, true).text.slice(0, PREVIEW_LENGTH);
    // Removes half of a surrogate pair at the end, because some JSON parsers reject it.
    return text.replace(/[\ud800-\udbff]$/, '');
  } catch {
    return undefined;
  } finally {
    await file?.close();
  }
}
