import type { StoreApi } from 'zustand/vanilla';
import { Turns } from '../backend/turns';
import { applyListing } from './applyListing';
import { explorerAnswer } from './explorerAnswer';
import { type ExplorerState, LOADING } from './treeState';

const FLASH_MS = 1500;
/** More at once would be a flicker, not a hint. */
const MOST_FLASHING = 40;

interface Load {
  /** Somebody asked again while a read was under way, so its answer may be old already. */
  dirty: boolean;
  /** The answer is older than a change that the tree shows by now. */
  outdated: boolean;
  done: Promise<void>;
}

/** Reads folders into the tree's state: one read at a time for each, and one more for any number of requests. */
export class FolderReader {
  readonly #turns = new Turns();
  readonly #loads = new Map<string, Load>();

  constructor(readonly store: Pick<StoreApi<ExplorerState>, 'getState' | 'setState'>) {}

  /** Settles when the folder's last pending read has been applied. */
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

  /** Reads folders whose change the tree shows already; an answer on its way would take it back. */
  async readChanged(folders: readonly string[]): Promise<void> {
    const reads = [...new Set(folders)].map((folder) => {
      const running = this.#loads.get(folder);
      if (running) running.outdated = true;
      return this.read(folder);
    });
    await Promise.all(reads);
  }

  /** Marks rows for a moment. */
  flash(paths: readonly string[]): void {
    if (paths.length === 0 || paths.length > MOST_FLASHING) return;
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

  /** What is under way no longer changes anything. */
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
