import { setTimeout as wait } from 'node:timers/promises';
import { answersWithin, FOLDER_UNREACHABLE } from '../../shell/answering';
import { ExplorerRefusal } from '../files/failures';

/** Interval in ms at which the disk is checked while something is read or written there. */
const CHECK_MS = 5000;

/** Throws if the drive or server of a folder doesn't respond, within `ms` if given. */
export async function refuseUnreachable(folder: string, ms?: number): Promise<void> {
  if (!(await answersWithin(folder, ms))) throw new ExplorerRefusal('unreachable', FOLDER_UNREACHABLE);
}

/**
 * Returns the result of work in a folder, or throws once the drive or server has stopped responding. As long as it
 * responds, the work may take any time.
 */
export async function whileReachable<Result>(
  folder: string,
  work: Promise<Result>,
  ms?: number,
): Promise<Result> {
  const isDone = work.then(
    () => true,
    () => true,
  );
  while (!(await Promise.race([isDone, wait(CHECK_MS, false, { ref: false })]))) {
    await refuseUnreachable(folder, ms);
  }
  return work;
}
