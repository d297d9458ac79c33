import type { LiveState } from '../../../shared/cad/live';
import { sessionOf } from '../../../shared/cad/revision';
import type { HostModelLoad, HostModelView3DHandle } from '../../models/live/hostViewTypes';
import { type KeptCurrent, keepCurrent } from './keepCurrent';

interface FirstModel {
  readonly state: () => { readonly modelLoad: HostModelLoad; readonly live: LiveState | null };
  /** Whether the user is looking at the 3D view. */
  readonly isShown: () => boolean;
  readonly model: () => Pick<HostModelView3DHandle, 'tryAgain'> | null;
}

/**
 * Asks for the 3D model again if the program didn't export it at first, for example because it was busy. It is
 * asked only while it has the document open, because it would be started otherwise.
 */
export function keepTryingToLoad({ state, isShown, model }: FirstModel): KeptCurrent {
  return keepCurrent({
    isStale: () => state().modelLoad === 'failed' && state().live?.state === 'live' && isShown(),
    mayRead: () => state().live?.agentBusy !== true,
    goal: () => sessionOf(state().live?.revision),
    read: async () => {
      await model()?.tryAgain();
    },
  });
}
