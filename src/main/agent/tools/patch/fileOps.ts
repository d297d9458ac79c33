import type { Stats } from 'node:fs';
import { chmod, mkdir, readFile, rm, stat } from 'node:fs/promises';
import { dirname } from 'node:path';
import { binaryKindOf } from '../../../../shared/binaryFiles';
import { decodeText, encodeText, looksBinary } from '../../../../shared/fileText';
import { readBeginning } from '../../../files/readBeginning';
import { realTarget } from '../../../files/realTarget';
import { replaceFile } from '../../../files/replaceFile';
import { writeNewFile } from '../../../files/writeNewFile';
import { addFileContent, PatchFailure, splitPatchEnvelope } from './envelope';
import { patchFileText } from './patchFileText';

/** A file that the agent may change. */
export interface PatchTarget {
  readonly path: string;
  /** Path as it is shown to users. */
  readonly label: string;
}

const MAX_FILE_SIZE = 20 * 1024 * 1024;
/** Number of bytes that are checked to find out whether a file contains text. */
const PROBED_BYTES = 8192;

/**
 * Creates a file, or replaces its text. Like the other operations, it returns a summary, and throws a
 * `PatchFailure` for errors that the agent can correct.
 */
export async function createFileOp(file: PatchTarget, diff: string | null): Promise<string> {
  const before = await statusOf(file);
  if (before?.isDirectory()) {
    throw new PatchFailure(`Cannot create ${file.label}: a directory exists at that path`);
  }
  // If the agent forgot the diff, the existing file would be emptied.
  if (!diff && before?.size) {
    throw new PatchFailure(`create_file for ${file.label} without a diff`);
  }
  refuseBinary(file, before ? await readBeginning(file.path, PROBED_BYTES) : undefined);
  const content = addFileContent(diff ?? '');
  await mkdir(dirname(file.path), { recursive: true });
  await replaceFile(file.path, Buffer.from(content), () => refuseWhenChanged(file, before));
  const lines = content === '' ? 0 : content.replace(/\n$/, '').split('\n').length;
  return `Created ${file.label} (+${lines})`;
}

export async function updateFileOp(
  file: PatchTarget,
  diff: string | null,
  targetOf: (path: string) => PatchTarget,
): Promise<string> {
  const { path, label } = file;
  if (!diff) throw new PatchFailure(`update_file for ${label} without a diff`);
  const before = await statusOf(file);
  if (!before) throw new PatchFailure(`File not found: ${label}`);
  if (before.isDirectory()) throw new PatchFailure(`Cannot update ${label}: it is a directory`);
  if (before.size > MAX_FILE_SIZE)
    throw new PatchFailure(`Refusing to patch ${label}: file larger than 20 MB`);
  refuseBinary(file);
  const bytes = await readFile(path);
  const { text, encoding } = decodeText(bytes);
  if (text.includes('\0')) throw new PatchFailure(`Refusing to patch ${label}: binary file`);

  const { content, added, removed } = patchFileText(text, diff, ` in ${label}`);
  const changed = encodeText({ text: content, encoding });
  const { moveTo } = splitPatchEnvelope(diff);
  const destination = moveTo === null ? file : targetOf(moveTo);
  const counts = `(+${added} −${removed})`;
  if (destination.path === path) {
    await replaceFile(path, changed, () => refuseWhenChanged(file, before));
    return `Updated ${label} ${counts}`;
  }
  await move(file, before, changed, destination);
  return `Updated ${label} → ${destination.label} ${counts}`;
}

export async function deleteFileOp(file: PatchTarget): Promise<string> {
  const found = await statusOf(file);
  if (!found) throw new PatchFailure(`File not found: ${file.label}`);
  if (found.isDirectory()) throw new PatchFailure(`Cannot delete ${file.label}: it is a directory`);
  await rm(file.path);
  return `Deleted ${file.label}`;
}

/** Returns the status of a file, or null if it doesn't exist. */
async function statusOf({ path, label }: PatchTarget): Promise<Stats | null> {
  const found = await stat(path).catch(() => null);
  if (!found || found.isFile() || found.isDirectory()) return found;
  // Reading from a named pipe, for example, might never end.
  throw new PatchFailure(`Refusing to patch ${label}: not a regular file`);
}

/**
 * Throws if the file is binary. Writing text would destroy an image or a workbook, and there is no backup.
 */
function refuseBinary({ path, label }: PatchTarget, content: Uint8Array = new Uint8Array()): void {
  // The name of a link doesn't tell the type of the file.
  const kind = binaryKindOf(realTarget(path));
  const reason = kind === null ? '' : ` (${kind} don’t contain plain text)`;
  if (reason || looksBinary(content)) {
    throw new PatchFailure(`Refusing to patch ${label}: binary file${reason}`);
  }
}

async function move(from: PatchTarget, before: Stats, content: Uint8Array, to: PatchTarget): Promise<void> {
  if (await statusOf(to)) {
    throw new PatchFailure(`Cannot move ${from.label} to ${to.label}: it exists already`);
  }
  refuseBinary(to);
  await mkdir(dirname(to.path), { recursive: true });
  await writeNewFile(to.path, content);
  try {
    await chmod(to.path, before.mode);
    await refuseWhenChanged(from, before);
    await rm(from.path);
  } catch (error) {
    await rm(to.path, { force: true });
    throw error;
  }
}

/** Throws if the file has changed since it was read: the user may have saved it in another program. */
async function refuseWhenChanged(file: PatchTarget, before: Stats | null): Promise<void> {
  const now = await statusOf(file);
  if (now?.mtimeMs === before?.mtimeMs && now?.size === before?.size) return;
  throw new PatchFailure(`${file.label} was changed by another program meanwhile. Read it again.`);
}
