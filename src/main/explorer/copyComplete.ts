import { chmod, copyFile, cp, lutimes, mkdir, readdir } from 'node:fs/promises';
import { basename, join } from 'node:path';
import { ExplorerRefusal } from '../files/failures';
import { completeStatus, versionOf } from '../files/fileVersion';
import { isUndecodable } from '../files/names';
import { statusOrNull } from './statusOrNull';

/** Copies a file or folder with its dates. Throws if another program is writing one of its files. */
export async function copyComplete(source: string, copy: string): Promise<void> {
  // Links aren't followed, because they may lead to a server that doesn't respond.
  const status = await statusOrNull(source);
  if (!status) {
    if (isUndecodable(basename(source))) throw undecodable(basename(source));
    // A colleague has deleted the item since its folder was read.
    return;
  }
  if (status.isDirectory()) {
    await mkdir(copy, 0o700);
    for (const name of await readdir(source)) await copyComplete(join(source, name), join(copy, name));
    // Some servers don't allow changes of rights and dates, which aren't worth losing the copy.
    await chmod(copy, status.mode).catch(() => {});
  } else if (status.isFile()) {
    const complete = await completeStatus(source);
    if (complete !== 'busy') await copyFile(source, copy);
    if (complete === 'busy' || versionOf(complete) !== versionOf(await statusOrNull(source))) {
      const message = `Another program is still writing "${basename(source)}". Try again when it is done.`;
      throw new ExplorerRefusal('busy', message);
    }
  } else if (status.isSymbolicLink()) {
    await cp(source, copy, { verbatimSymlinks: true });
  } else {
    const message = `“${basename(source)}” is neither a file nor a folder and can’t be copied.`;
    throw new ExplorerRefusal('unknown', message);
  }
  await lutimes(copy, status.atime, status.mtime).catch(() => {});
}

const undecodable = (name: string): ExplorerRefusal =>
  new ExplorerRefusal(
    'invalid_name',
    `Dolva can’t read the whole name of "${name}". Rename it in another program, then try again.`,
  );
