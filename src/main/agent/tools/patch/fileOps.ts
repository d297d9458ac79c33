import type { Stats } from 'node:fs';
import { mkdir, readFile, rm } from 'node:fs/promises';
import { dirname } from 'node:path';
import { binaryKindOf } from '../../../../shared/binaryFiles';
import { encodeText, type FileText, looksBinary } from '../../../../shared/fileText';
import { NO_FILE, type PatchResult } from '../../../../shared/records/fileTools';
import { completeStatus, noteOwnVersion, versionOf } from '../../../files/fileVersion';
import { readBeginning } from '../../../files/readBeginning';
import { realTarget } from '../../../files/realTarget';
import { isSameIgnoringCase, renameItself } from '../../../files/renameItself';
import { copyRights, replaceFile } from '../../../files/replaceFile';
import { statusAt } from '../../../files/statusAt';
import { decodeUserText } from '../../../files/systemText';
import { writeNewFile } from '../../../files/writeNewFile';
import { addFileContent, PatchFailure, splitPatchEnvelope } from './envelope';
import { encodeNewText, encodingFor } from './newText';
import { patchFileText } from './patchFileText';

/** A file that the agent may change. */
export interface PatchTarget {
  readonly path: string;
  /** Path as it is shown to users. */
  readonly label: string;
}

export interface PatchRequest {
  readonly file: PatchTarget;
  readonly diff: string | null;
  /** Version of the file that the agent has seen. Any version may be changed if this is null. */
  readonly version: string | null;
  /** Returns the file for another path that the diff names. */
  targetOf(path: string): Promise<PatchTarget>;
  /** Copies a file before it is changed, and returns the path of the copy. */
  keepFormer(path: string): Promise<string>;
  /** Throws if the user has stopped the run. */
  refuseWhenStopped(): void;
}

/**
 * Result of a patch that was applied. Errors that the agent can correct are thrown as `PatchFailure` instead.
 */
export interface AppliedPatch extends Omit<PatchResult, 'status'> {
  /** Version of the file that was changed. */
  readonly before: string;
}

const MAX_FILE_SIZE = 20 * 1024 * 1024;

/** Creates a file, or replaces its text. */
export async function createFileOp(request: PatchRequest): Promise<AppliedPatch> {
  const { file, diff } = request;
  const before = await completeFile(request, 'create');
  // If the agent forgot the diff, the existing file would be emptied.
  if (!diff && before?.size) {
    throw new PatchFailure(`create_file for ${file.label} without a diff`);
  }
  const beginning = before && (await readBeginning(file.path, Math.min(before.size, MAX_FILE_SIZE)));
  await refuseBinary(file, beginning ?? undefined);
  const content = addFileContent(diff ?? '');
  const bytes = encodeNewText(file.path, beginning && decodeUserText(beginning), content);
  await mkdir(dirname(file.path), { recursive: true });
  const lines = content === '' ? 0 : content.replace(/\n$/, '').split('\n').length;
  return write(request, before, bytes, `Created ${file.label} (+${lines})`);
}

export async function updateFileOp(request: PatchRequest): Promise<AppliedPatch> {
  const { file, diff, targetOf } = request;
  const { path, label } = file;
  if (!diff) throw new PatchFailure(`update_file for ${label} without a diff`);
  const before = await completeFile(request, 'update');
  if (!before) throw new PatchFailure(`File not found: ${label}`);
  if (before.size > MAX_FILE_SIZE)
    throw new PatchFailure(`Refusing to patch ${label}: file larger than 20 MB`);
  await refuseBinary(file);
  const bytes = await readFile(path);
  const former = decodeUserText(bytes);
  if (former.text.includes('\0')) throw new PatchFailure(`Refusing to patch ${label}: binary file`);
  refuseUnreadable(file, bytes, former);

  const { content, added, removed } = patchFileText(former.text, diff, ` in ${label}`);
  const changed = encodeText({ text: content, encoding: encodingFor(path, former, content) });
  const { moveTo } = splitPatchEnvelope(diff);
  const destination = moveTo === null ? file : await targetOf(moveTo);
  const counts = `(+${added} −${removed})`;
  if (destination.path === path) return write(request, before, changed, `Updated ${label} ${counts}`);
  return move(request, before, changed, destination, `Updated ${label} → ${destination.label} ${counts}`);
}

export async function deleteFileOp(request: PatchRequest): Promise<AppliedPatch> {
  const { file } = request;
  const before = await completeFile(request, 'delete');
  if (!before) throw new PatchFailure(`File not found: ${file.label}`);
  return withFormer(request, before, `Deleted ${file.label}`, async () => {
    await refuseWhenOutdated(request, before);
    await rm(file.path);
    return null;
  });
}

/**
 * Returns the status of the file once no other program is writing it, or null if it doesn't exist. Throws if
 * it isn't a file, or isn't the version that the agent has seen.
 */
async function completeFile({ file, version }: PatchRequest, purpose: string): Promise<Stats | null> {
  const { path, label } = file;
  const found = await statusOf(file);
  if (found?.isDirectory()) {
    const reason = purpose === 'create' ? 'a directory exists at that path' : 'it is a directory';
    throw new PatchFailure(`Cannot ${purpose} ${label}: ${reason}`);
  }
  const before = await completeStatus(path);
  if (before === 'busy') {
    throw new PatchFailure(`Another program is still writing ${label}. Try again when it has finished.`);
  }
  // Nothing is lost if the file was deleted meanwhile.
  if (before && version !== null && version !== versionOf(before)) {
    throw changedMeanwhile(file, version === NO_FILE);
  }
  return before;
}

/** Returns the status of a file, or null if it doesn't exist. */
async function statusOf({ path, label }: PatchTarget): Promise<Stats | null> {
  const found = await statusAt(path);
  if (!found || found.isFile() || found.isDirectory()) return found;
  // Reading from a named pipe, for example, might never end.
  throw new PatchFailure(`Refusing to patch ${label}: not a regular file`);
}

/** Throws if the file is binary, because writing text would destroy an image or a workbook. */
async function refuseBinary(
  { path, label }: PatchTarget,
  content: Uint8Array = new Uint8Array(),
): Promise<void> {
  // The name of a link doesn't tell the type of the file.
  const kind = binaryKindOf(await realTarget(path));
  const reason = kind === null ? '' : ` (${kind} don’t contain plain text)`;
  if (reason || looksBinary(content)) {
    throw new PatchFailure(`Refusing to patch ${label}: binary file${reason}`);
  }
}

/** Throws if writing the decoded text back would change bytes that it doesn't represent. */
function refuseUnreadable({ label }: PatchTarget, bytes: Uint8Array, former: FileText): void {
  if (Buffer.compare(bytes, encodeText(former)) === 0) return;
  throw new PatchFailure(
    `Refusing to patch ${label}: some of its characters can’t be read, and would be lost`,
  );
}

async function write(
  request: PatchRequest,
  before: Stats | null,
  content: Uint8Array,
  output: string,
): Promise<AppliedPatch> {
  const { file } = request;
  return withFormer(request, before, output, async () => {
    await replaceFile(file.path, content, () => refuseWhenOutdated(request, before));
    return file;
  });
}

async function move(
  request: PatchRequest,
  before: Stats,
  content: Uint8Array,
  to: PatchTarget,
  output: string,
): Promise<AppliedPatch> {
  const from = request.file;
  const isTaken = (await statusOf(to)) !== null;
  const isItself = isTaken && (await isSameIgnoringCase(from.path, to.path));
  if (isTaken && !isItself) {
    throw new PatchFailure(`Cannot move ${from.label} to ${to.label}: it exists already`);
  }
  await refuseBinary(to);
  return withFormer(request, before, output, async () => {
    if (isItself) {
      await refuseWhenOutdated(request, before);
      await replaceWithOtherCase(from.path, to.path, content);
      return to;
    }
    await mkdir(dirname(to.path), { recursive: true });
    await writeNewFile(to.path, content);
    try {
      await copyRights(before, to.path);
      await refuseWhenOutdated(request, before);
      await rm(from.path);
    } catch (error) {
      await rm(to.path, { force: true });
      throw error;
    }
    return to;
  });
}

/** Replaces the content of a file, and changes the case of letters in its name. */
async function replaceWithOtherCase(from: string, to: string, content: Uint8Array): Promise<void> {
  await renameItself(from, to);
  try {
    await replaceFile(to, content);
  } catch (error) {
    await renameItself(to, from);
    throw error;
  }
}

/**
 * Makes a change after copying the former file, and adds the place of the copy to the output. `change`
 * returns the file that it has written, or null if it has deleted the file. If the file can't be copied,
 * nothing is changed.
 */
async function withFormer(
  { file, keepFormer }: PatchRequest,
  before: Stats | null,
  output: string,
  change: () => Promise<PatchTarget | null>,
): Promise<AppliedPatch> {
  const former = before?.size ? await keepFormer(file.path) : null;
  let written: PatchTarget | null;
  try {
    written = await change();
  } catch (error) {
    if (former !== null) await rm(former, { force: true });
    throw error;
  }
  const version = written && versionOf(await statusOf(written));
  if (version) noteOwnVersion(version);
  return {
    before: versionOf(before),
    output: former === null ? output : `${output}. The former file is in ${former}`,
    ...(version && { version }),
    ...(former !== null && { former }),
  };
}

/**
 * Throws if the user has stopped the run meanwhile, or has saved the file in another program since it was read.
 */
async function refuseWhenOutdated(
  { file, refuseWhenStopped }: PatchRequest,
  before: Stats | null,
): Promise<void> {
  refuseWhenStopped();
  if (versionOf(await statusOf(file)) !== versionOf(before)) throw changedMeanwhile(file, !before);
}

function changedMeanwhile({ label }: PatchTarget, isNew: boolean): PatchFailure {
  const change = isNew ? 'created' : 'changed';
  return new PatchFailure(`${label} was ${change} in the meantime, so I didn’t replace it. Read it again.`);
}
