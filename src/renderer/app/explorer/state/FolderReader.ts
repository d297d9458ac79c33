import type { StoreApi } from 'zustand/vanilla';
import { Turns } from '../../backend/turns';
import { applyListing } from './applyListing';
import { explorerAnswer } from './explorerAnswer';
import { type ExplorerState, LOADING } from './treeState';

const FLASH_MS = 1500;
/** Maximum number of new rows that are highlighted. More would distract instead of helping. */
const MAX_FLASHING = 40;

interface Load {
  /** Whether another read was requested while this one was running, so that its response may be stale. */
  dirty: boolean;
  /** Whether the response is older than a change that the tree already shows. */
  outdated: boolean;
  done: Promise<void>;
}

/**
 * Reads folders into the state of the tree. Runs one read at a time for each folder. Requests during a read
 * lead to one more read in total.
 */
export class FolderReader {
  readonly #turns = new Turns();
  readonly #loads = new Map<string, Load>();

  constructor(readonly store: Pick<StoreApi<ExplorerState>, 'getState' | 'setState'>) {}

  /** Resolves when the last pending read of the folder has been applied. */
  read(folder: string): Promise<void> {
    if (this.store.getState().rootPath === null) return Promise.resolve();
    const running = this.#loads.get(folder);
    if (running) {
      running.dirty = true;
      return running.done;
    }
    const load = { dirty: false, outdated: false, done: Promise.resolve() };
    this.#loads.set(folder, load);
    load.done = this.#readUntilClean(folder, load);
    return load.done;
  }

  /**
   * Reads folders whose change the tree already shows. Ignores the response of a running read, because it
   * would undo the change.
   */
  async readChanged(folders: readonly string[]): Promise<void> {
    const reads = [...new Set(folders)].map((folder) => {
      const running = this.#loads.get(folder);
      if (running) running.outdated = true;
      return this.read(folder);
    });
    await Promise.all(reads);
  }

  /** Highlights rows for a short time. */
  flash(paths: readonly string[]): void {
    if (paths.length === 0 || paths.length > MAX_FLASHING) return;
    const { getState, setState } = this.store;
    const still = this.#turns.current();
    const marks = Object.fromEntries(paths.map((path) => [path, true] as const));
    setState({ recentlyAdded: { ...getState().recentlyAdded, ...marks } });
    setTimeout(() => {
      if (!still()) return;
      const rest = Object.entries(getState().recentlyAdded).filter(([path]) => !marks[path]);
      setState({ recentlyAdded: Object.fromEntries(rest) });
    }, FLASH_MS);
  }

  /** Ignores the results of all running reads. */
  forget(): void {
    this.#turns.next();
    this.#loads.clear();
  }

  async #readUntilClean(folder: string, load: Load): Promise<void> {
    const { getState, setState } = this.store;
    const still = this.#turns.current();
    do {
      load.dirty = false;
      load.outdated = false;
      const { dirs } = getState();
      if (!dirs[folder]) setState({ dirs: { ...dirs, [folder]: LOADING } });
      const answer = await explorerAnswer(dolva.explorer.readDir(folder));
      if (!still()) return;
      if (load.outdated) continue;
      const { state, added } = applyListing(getState(), folder, answer);
      setState(state);
      this.flash(added);
    } while (load.dirty);
    this.#loads.delete(folder);
  }
}
