import { dirname, join, sep } from 'node:path';
import { inBatches } from '../../shared/inBatches';
import type { ExplorerChange } from '../../shared/records/files';
import { STATUS_READS } from '../../shell/answering';
import { Burst } from '../Burst';
import { isHiddenName, isIgnoredName, isTemporaryName } from '../files/names';
import { stateOf, type TreeWatch, watchTree } from '../files/treeWatch';
import type { ExplorerRoot } from './ExplorerRoots';

const QUIET_MS = 200;
const LATEST_MS = 1000;
const MAX_EVENTS = 2000;

/**
 * Reports changes below a root in batches: after 200 ms without changes, and at the latest a second after the
 * first change. Returns null if the folder can't be watched.
 */
export async function watchExplorerRoot(
  platform: NodeJS.Platform,
  { root, realRoot }: ExplorerRoot,
  onChange: (change: ExplorerChange) => void,
): Promise<TreeWatch | null> {
  const dirs = new Set<string>();
  const files = new Set<string>();
  /** Temporary files that have changed. Only their deletion is reported, because they may be listed. */
  const temporaries = new Set<string>();
  let events = 0;
  let overflow = false;
  let rootMissing = false;
  let closed = false;
  const burst = new Burst(QUIET_MS, LATEST_MS, flushExplorerChanges);

  function noteExplorerEvent(path: string | null): void {
    if (closed) return;
    const segments = path?.split(sep).filter((segment) => segment !== '') ?? [];
    const name = segments.at(-1);
    if (name && isTemporaryName(name) && !isHiddenName(name) && !segments.slice(0, -1).some(isIgnoredName)) {
      if (temporaries.size < MAX_EVENTS) temporaries.add(join(root, ...segments));
      burst.note();
      return;
    }
    if (segments.some(isIgnoredName)) return;
    events += 1;
    if (path === null || events > MAX_EVENTS) overflow = true;
    if (overflow) {
      dirs.clear();
      files.clear();
    } else if (segments.length > 0) {
      const file = join(root, ...segments);
      files.add(file);
      dirs.add(dirname(file));
    }
    burst.note();
  }

  async function flushExplorerChanges(): Promise<void> {
    if (!rootMissing && (await stateOf(root)) === 'gone') rootMissing = true;
    const noted = [...temporaries];
    temporaries.clear();
    const states = await inBatches(noted, STATUS_READS, stateOf);
    for (const [index, file] of noted.entries()) {
      if (overflow || states[index] !== 'gone') continue;
      files.add(file);
      dirs.add(dirname(file));
    }
    if (closed) return;
    if (files.size === 0 && !overflow && !rootMissing) return;
    const change = { root, dirs: [...dirs], files: [...files], overflow };
    dirs.clear();
    files.clear();
    events = 0;
    overflow = false;
    if (rootMissing) stop();
    onChange(rootMissing ? { ...change, rootMissing } : change);
  }

  function stop(): void {
    closed = true;
    burst.stop();
    tree?.stop();
  }

  let tree: TreeWatch | null = null;
  try {
    tree = await watchTree(platform, realRoot, {
      changed: noteExplorerEvent,
      lost: () => {
        rootMissing = true;
        if (!closed) burst.note();
      },
    });
  } catch (error) {
    if ((await stateOf(realRoot)) === 'gone') {
      onChange({ root, dirs: [], files: [], overflow: false, rootMissing: true });
    } else {
      console.warn('[explorer] could not watch folder:', error instanceof Error ? error.message : error);
    }
    return null;
  }
  return { cover: tree.cover, stop };
}
