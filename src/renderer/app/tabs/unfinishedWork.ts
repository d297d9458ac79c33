import { createStore } from 'zustand/vanilla';

/** What a document has that goes on only in its tab. Whoever closes the tab or the window is asked first. */
export interface UnfinishedWork {
  readonly src: string;
  /** Such as "2 edits wait for Dolva". */
  readonly label: string;
}

interface UnfinishedStore {
  /** By a key of whoever has it. */
  readonly work: ReadonlyMap<string, UnfinishedWork>;
  /** Null once there is none any more. */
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
