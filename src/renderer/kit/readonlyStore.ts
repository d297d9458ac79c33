import type { StoreApi } from 'zustand/vanilla';

/** A store for use outside its own module: its state can only be changed through its actions. */
export type ReadonlyStore<State> = Omit<StoreApi<State>, 'setState'>;
