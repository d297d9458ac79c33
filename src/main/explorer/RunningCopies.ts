import { basename, dirname, join } from 'node:path';
import { realPathOf } from '../../node/realPathOf';
import { ExplorerRefusal } from '../files/failures';
import type { ExplorerRoots } from './ExplorerRoots';

/** Knows the folders into which something is being copied. They must keep their paths until it is complete. */
export class RunningCopies {
  readonly #folders = new Map<symbol, string>();

  constructor(private readonly roots: ExplorerRoots) {}

  /** Runs a copy into a folder, which is given without symbolic links. */
  async run<Result>(realFolder: string, copy: () => Promise<Result>): Promise<Result> {
    const id = Symbol();
    this.#folders.set(id, realFolder);
    try {
      return await copy();
    } finally {
      this.#folders.delete(id);
    }
  }

  /** Throws if an item is about to be moved or deleted while something is being copied into it or below it. */
  async check(path: string): Promise<void> {
    if (this.#folders.size === 0) return;
    const realItem = join(await realPathOf(dirname(path)), basename(path));
    for (const folder of this.#folders.values()) {
      if (!this.roots.isWithin(realItem, folder)) continue;
      throw new ExplorerRefusal('busy', `Something is still being copied into "${basename(folder)}".`);
    }
  }
}
