import type { StoreApi } from 'zustand/vanilla';

/** A store as everybody else sees it: only its actions change what it holds. */
export type ReadonlyStore<State> = Omit<StoreApi<State>, 'setState'>;
