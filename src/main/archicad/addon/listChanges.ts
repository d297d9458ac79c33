import type { RunProcess } from '../../os/process';
import { createTaskQueue } from '../../taskQueue';

const CHECK_MS = 3000;
const PROGRAM_MS = 10_000;
/** Up to version 26, the program was named in capitals. */
const RUNNING = /\/Archicad (\d+)[^/]*\.app\/Contents\/MacOS\/Archicad$/i;

type Change = () => Promise<unknown>;

/** Changes of add-on lists. A running Archicad writes its own over them when it quits, so they wait for that. */
export interface ListChanges {
  /** Takes the place of a change that waits for the same list. False when it has to wait. */
  deferListChange(version: number, domain: string, change: Change): Promise<boolean>;
  listChangeWaiting(domain: string): boolean;
}

export function createListChanges(runProcess: RunProcess): ListChanges {
  const waiting = new Map<string, { readonly version: number; readonly change: Change }>();
  // Each reads the list and writes it back.
  const inTurn = createTaskQueue();
  let timer: NodeJS.Timeout | undefined;
  let checking = false;

  const runningArchicadVersions = async (): Promise<ReadonlySet<number>> => {
    const { stdout, stderr, exit_code } = await runProcess({
      file: 'ps',
      // Without "ww", long paths are cut off.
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
