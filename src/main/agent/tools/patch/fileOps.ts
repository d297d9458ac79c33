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

/** A file that the agent may touch. */
export interface PatchTarget {
  readonly path: string;
  /** What the project's people call it. */
  readonly label: string;
}

const LARGEST = 20 * 1024 * 1024;
/** Number of bytes that tell whether a file holds text. */
const PROBED_BYTES = 8192;

/** These answer what they did, and throw a `PatchFailure` for what the agent can mend. */

export async function createFileOp(file: PatchTarget, diff: string | null): Promise<string> {
  const before = await statusOf(file);
  if (before?.isDirectory()) {
    throw new PatchFailure(`Cannot create ${file.label}: a directory exists at that path`);
  }
  // An agent that forgot it would empty the file that it meant to change.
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
  if (before.size > LARGEST) throw new PatchFailure(`Refusing to patch ${label}: file larger than 20 MB`);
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

/** Null where nothing is. */
async function statusOf({ path, label }: PatchTarget): Promise<Stats | null> {
  const found = await stat(path).catch(() => null);
  if (!found || found.isFile() || found.isDirectory()) return found;
  // Reading from a pipe, for one, might never end.
  throw new PatchFailure(`Refusing to patch ${label}: not a regular file`);
}

/** Text in the place of a picture or a workbook would destroy it, and no copy is kept. */
function refuseBinary({ path, label }: PatchTarget, content: Uint8Array = new Uint8Array()): void {
  // A link may have any name.
  const kind = binaryKindOf(realTarget(path));
  const reason = kind === null ? '' : ` (${kind} hold no plain text)`;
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

/** The user may have saved the file in another program since it was read. */
async function refuseWhenChanged(file: PatchTarget, before: Stats | null): Promise<void> {
  const now = await statusOf(file);
  if (now?.mtimeMs === before?.mtimeMs && now?.size === before?.size) return;
  throw new PatchFailure(`${file.label} was changed by another program meanwhile. Read it again.`);
}
