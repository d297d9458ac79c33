import { setTimeout as wait } from 'node:timers/promises';

/** Time in ms that running reads and writes get to finish. */
const LAST_READS_MS = 2000;
const CHECK_EVERY_MS = 50;

/**
 * Ends this process with `process.exitCode`. Used instead of `process.exit` alone, which never returns if a
 * thread is blocked in a read, for example from a named pipe or a disconnected network drive.
 */
export async function endProcess(): Promise<never> {
  const isReading = () => process.getActiveResourcesInfo().some((name) => name.startsWith('FSReq'));
  for (let waited = 0; isReading() && waited < LAST_READS_MS; waited += CHECK_EVERY_MS) {
    await wait(CHECK_EVERY_MS);
  }
  if (isReading()) process.kill(process.pid, 'SIGKILL');
  process.exit();
}
