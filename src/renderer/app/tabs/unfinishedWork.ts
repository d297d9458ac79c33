import { createStore } from 'zustand/vanilla';

/** Unfinished work in a tab. The user is asked before the tab or the window is closed. */
export interface UnfinishedWork {
  readonly src: string;
  /** Text such as "2 edits wait for Dolva". */
  readonly label: string;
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
