import { randomUUID } from 'node:crypto';
import { constants, createReadStream, type Stats } from 'node:fs';
import { access, chmod, chown, open, rename, rm, stat } from 'node:fs/promises';
import { dirname, join } from 'node:path';
import { setTimeout as wait } from 'node:timers/promises';
import { isHeld } from '../../shell/moveOverSync';
import { realTarget } from './realTarget';
import { type FileContent, writeNewFile } from './writeNewFile';

type Check = () => Promise<void>;

const noCheck: Check = async () => {};

/**
 * Replaces the content of a file and keeps its owner, group and permissions, or creates the file. The file
 * always contains either the old or the new content, never a part of it. `check` is called just before the
 * file is replaced, and can throw to prevent it.
 */
export async function replaceFile(path: string, content: FileContent, check = noCheck): Promise<void> {
  // If the path is a link, its target is replaced and the link stays.
  const target = await realTarget(path);
  const before = await stat(target).catch(() => null);
  // Renaming only requires write access to the folder, so it would ignore the write protection of the file.
  if (before) await access(target, constants.W_OK);
  const folder = dirname(target);
  const temporary = join(folder, `.${randomUUID()}.tmp`);
  try {
    await writeNewFile(temporary, content).catch((error: unknown) => {
      // Messages to users name this path, and they have never heard of the temporary file.
      throw error instanceof Error && 'path' in error ? Object.assign(error, { path: folder }) : error;
    });
    if (!before || (await copyRights(before, temporary))) {
      await moveOver(temporary, target, check);
    } else {
      await check();
      await overwrite(target, temporary);
    }
  } finally {
    // An error here would hide the reason why the file wasn't replaced.
    await rm(temporary, { force: true }).catch(() => {});
  }
}

/**
 * Gives a new file the owner, group and permissions of another one, which it will replace. Returns false if the
 * system refuses that and other people would lose or gain access.
 */
export async function copyRights({ uid, gid, mode }: Stats, path: string): Promise<boolean> {
  let now = await stat(path);
  if (now.uid !== uid || now.gid !== gid) {
    const keepOwner = -1;
    await chown(path, uid, gid)
      .catch(() => chown(path, keepOwner, gid))
      .catch(() => {});
    now = await stat(path);
  }
  // Changing the owner removes some of the permissions, so they are set afterwards.
  await chmod(path, mode);
  const [owner, group, others] = [mode >> 6, mode >> 3, mode].map((bits) => bits & 7);
  return (now.uid === uid || owner === group) && (now.gid === gid || group === others);
}

/**
 * Writes the content of a complete new file into an existing one, which keeps its owner and group. If that
 * fails, for example on a full disk, the new file takes the place of the half-written one.
 */
async function overwrite(target: string, complete: string): Promise<void> {
  try {
    const file = await open(target, 'r+');
    try {
      await file.writeFile(createReadStream(complete));
      await file.truncate((await stat(complete)).size);
      await file.sync();
    } finally {
      await file.close();
    }
  } catch {
    await rename(complete, target).catch(async () => {
      await rename(complete, `${target}.new`);
      throw new Error(`${target} could only be written in part. Its new content is in ${target}.new.`);
    });
  }
}

const MOVE_TRIES = 20;

/**
 * Moves a file over another one. Windows doesn't allow this while another program reads the file, so it is
 * retried for a while. `check` is called before each try, because that program may change the file.
 */
export async function moveOver(from: string, to: string, check = noCheck): Promise<void> {
  for (let tries = 1; ; tries += 1) {
    await check();
    try {
      return await rename(from, to);
    } catch (error) {
      if (!isHeld(error) || tries === MOVE_TRIES) throw error;
      await wait(50 + 25 * tries);
    }
  }
}
