import { setTimeout as wait } from 'node:timers/promises';

/** Time in ms that reads and writes have left. */
const LAST_READS_MS = 2000;
const CHECK_EVERY_MS = 50;

/**
 * Ends this process with `process.exitCode`. `process.exit` alone waits for ever for a thread that is stuck in a read,
 * as from a named pipe or from a network drive that is gone.
 */
export async function endProcess(): Promise<never> {
  const isReading = () => process.getActiveResourcesInfo().some((name) => name.startsWith('FSReq'));
  for (let waited = 0; isReading() && waited < LAST_READS_MS; waited += CHECK_EVERY_MS) {
    await wait(CHECK_EVERY_MS);
  }
  if (isReading()) process.kill(process.pid, 'SIGKILL');
  process.exit();
}
