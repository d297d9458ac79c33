import { existsSync } from 'node:fs';
import { reasonOf } from '../../../node/reasonOf';
import { INDEX_META_KEYS as KEYS } from '../schema';
import type { IndexMeta } from '../store/calls';
import { type IndexStore, isDamaged } from '../store/IndexStore';

export interface StoredState {
  /** Whether the whole model has been read. */
  readonly isComplete: boolean;
  /** Whether the index can be queried, possibly without some parts of the model. */
  readonly isUsable: boolean;
  /** Whether the index contains changes that the model's file doesn't have yet. */
  readonly isDirty: boolean;
  readonly revision: string | null;
}

const EMPTY: StoredState = { isComplete: false, isUsable: false, isDirty: false, revision: null };

/** The index of one model on the disk. */
export class StoredIndex {
  constructor(
    readonly store: IndexStore,
    readonly file: string,
    private readonly log: (text: string) => void,
  ) {}

  get exists(): boolean {
    return existsSync(this.file);
  }

  /** Opens an existing index and returns its state. */
  async open(): Promise<StoredState> {
    if (!this.exists) return EMPTY;
    try {
      return stateIn(await this.store.open(this.file));
    } catch (error) {
      // Other errors, such as a process that had to be ended, don't affect the file.
      if (isDamaged(error)) await this.dropDamaged(error);
      return EMPTY;
    }
  }

  async state(): Promise<StoredState> {
    return this.exists ? stateIn(await this.store.meta(this.file)) : EMPTY;
  }

  async dropDamaged(error: unknown): Promise<void> {
    this.log(`index unreadable, rebuilding (${reasonOf(error)})`);
    await this.drop().catch(() => {});
  }

  drop(): Promise<void> {
    return this.store.drop(this.file);
  }

  close(): Promise<void> {
    return this.store.close(this.file);
  }
}

function stateIn(meta: IndexMeta): StoredState {
  const revision = meta[KEYS.revision];
  return {
    isComplete: meta[KEYS.complete] === true,
    isUsable: meta[KEYS.usable] === true,
    isDirty: meta[KEYS.dirty] === true,
    revision: typeof revision === 'string' ? revision : null,
  };
}
