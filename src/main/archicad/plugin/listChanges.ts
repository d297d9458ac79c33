import type { RunProcess } from '../../os/process';
import { createTaskQueue } from '../../taskQueue';

const CHECK_MS = 3000;
const PROGRAM_MS = 10_000;
/** Case-insensitive, because the program was named in capitals up to version 26. */
const RUNNING = /\/Archicad (\d+)[^/]*\.app\/Contents\/MacOS\/Archicad$/i;

type Change = () => Promise<unknown>;

/** Changes add-on lists once Archicad has quit. A running Archicad would overwrite the list when it quits. */
export interface ListChanges {
  /**
   * Makes the change now, or once Archicad has quit. Replaces a change that is already waiting for the same
   * list. Returns false if the change has to wait.
   */
  deferListChange(version: number, domain: string, change: Change): Promise<boolean>;
  listChangeWaiting(domain: string): boolean;
}

export function createListChanges(runProcess: RunProcess): ListChanges {
  const waiting = new Map<string, { readonly version: number; readonly change: Change }>();
  // The changes run one after the other, because each of them reads the list and writes it back.
  const inTurn = createTaskQueue();
  let timer: NodeJS.Timeout | undefined;
  let checking = false;

  const runningArchicadVersions = async (): Promise<ReadonlySet<number>> => {
    const { stdout, stderr, exit_code } = await runProcess({
      file: 'ps',
      // The option "ww" prevents `ps` from truncating long paths.
      args: ['-axwwo', 'comm='],
      timeoutMs: PROGRAM_MS,
    });
    if (exit_code !== 0) {
      throw new Error(`Could not see whether Archicad is running: ${stderr.trim() || `ps: ${exit_code}`}`);
    }
    return new Set(stdout.split('\n').flatMap((line) => Number(RUNNING.exec(line.trim())?.[1]) || []));
  };

  const runThoseThatCan = async (): Promise<void> => {
    const running = await runningArchicadVersions();
    const ready = [...waiting].filter(([, { version }]) => !running.has(version));
    await Promise.all(
      ready.map(([domain, { change }]) => {
        waiting.delete(domain);
        return inTurn(change).catch((error: unknown) =>
          console.error('[archicad] add-on list change failed', domain, error),
        );
      }),
    );
  };

  const check = async (): Promise<void> => {
    if (checking) return;
    checking = true;
    await runThoseThatCan().catch((error: unknown) =>
      console.error('[archicad] could not list running Archicads', error),
    );
    checking = false;
    if (waiting.size > 0) return;
    clearInterval(timer);
    timer = undefined;
  };

  return {
    async deferListChange(version, domain, change) {
      if ((await runningArchicadVersions()).has(version)) {
        waiting.set(domain, { version, change });
        timer ??= setInterval(() => void check(), CHECK_MS).unref();
        return false;
      }
      waiting.delete(domain);
      await inTurn(change);
      return true;
    },
    listChangeWaiting: (domain) => waiting.has(domain),
  };
}
