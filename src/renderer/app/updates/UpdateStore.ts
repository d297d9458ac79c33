import { createStore } from 'zustand/vanilla';
import type { UpdateState } from '../../../shared/records/app';
import { reporting } from '../backend/reporting';

interface Updates {
  /** As the core pushed it last. */
  readonly status: UpdateState;
  /** The key of the notice that the user has put away. */
  readonly hiddenFor: string | null;
  setHiddenFor(key: string | null): void;
  /** Ends the app and starts the new version; without a downloaded one nothing happens. */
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
