import { createStore } from 'zustand/vanilla';
import type { UpdateState } from '../../../shared/records/app';
import { reporting } from '../backend/reporting';

interface Updates {
  /** Latest status from the core. */
  readonly status: UpdateState;
  /** Key of the notice that the user has hidden. */
  readonly hiddenFor: string | null;
  setHiddenFor(key: string | null): void;
  /** Quits the app and starts the new version. Does nothing if no update has been downloaded. */
  install(): void;
}

export const UpdateStore = createStore<Updates>()((set) => ({
  status: { phase: 'idle', version: null, percent: null, message: null },
  hiddenFor: null,
  setHiddenFor: (hiddenFor) => set({ hiddenFor }),
  install: () => void reporting(dolva.updates.install()),
}));

let following = false;

export function followUpdateState(): void {
  if (!following) dolva.updates.onState((status) => UpdateStore.setState({ status }));
  following = true;
}
