import { createStore } from 'zustand/vanilla';

/** Unfinished work. The user is asked before the window is closed. */
export interface UnfinishedWork {
  /** Path of the document that the work belongs to, or null if the label says enough. */
  readonly src: string | null;
  /** Text such as "2 edits wait for Dolva to finish", without a full stop. */
  readonly label: string;
  /**
   * What happens to the work when the window closes. "kept": it is offered again with its document. "unsent":
   * it may not reach the program of its document. "stopped": it ends, and the user has to start it again.
   */
  readonly fate: 'kept' | 'unsent' | 'stopped';
}

interface UnfinishedStore {
  /** Unfinished work, keyed by its owner. */
  readonly work: ReadonlyMap<string, UnfinishedWork>;
  /** Sets the unfinished work of an owner. Null removes it. */
  note(key: string, work: UnfinishedWork | null): void;
}

export const UnfinishedWorkStore = createStore<UnfinishedStore>()((set, get) => ({
  work: new Map(),
  note(key, work) {
    if (!work && !get().work.has(key)) return;
    const next = new Map(get().work);
    if (work) next.set(key, work);
    else next.delete(key);
    set({ work: next });
  },
}));

/** Notes the work as unfinished until the promise is settled, and returns its result. */
export async function noteWhile<Result>(running: Promise<Result>, work: UnfinishedWork): Promise<Result> {
  const key = crypto.randomUUID();
  const { note } = UnfinishedWorkStore.getState();
  note(key, work);
  try {
    return await running;
  } finally {
    note(key, null);
  }
}
