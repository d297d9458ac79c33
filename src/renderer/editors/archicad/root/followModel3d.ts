import { covers, parseRevision, sessionOf } from '../../../../shared/cad/revision';
import type { Stop } from '../../../../shared/lifecycle';
import { keepCurrent } from '../../kit/keepCurrent';
import { keepTryingToLoad } from '../../kit/keepTryingToLoad';
import type { ArchicadEditor, ArchicadEditorState, ArchicadEditorStore } from '../editorTypes';
import { activeView } from '../store/readers';

/** Time in ms without changes after which the model is exported again. An export takes Archicad a while. */
const QUIET_MS = 4000;

type State = Pick<ArchicadEditorState, 'live' | 'modelLoad' | 'modelRevision'>;

function isModelStale({ live, modelLoad, modelRevision }: State): boolean {
  if (modelLoad !== 'loaded' || live?.state !== 'live') return false;
  return parseRevision(live.modelTo) !== null && !covers(modelRevision, live.modelTo);
}

/** Exports the 3D model again when it is outdated and the user is looking at it. */
export function followModel3d(store: ArchicadEditorStore, model: ArchicadEditor['model']): Stop {
  const state = () => store.getState();
  let quietTimer: ReturnType<typeof setTimeout> | undefined;
  const current = keepCurrent({
    isStale: () => isModelStale(state()),
    mayRead: () => quietTimer === undefined && model() !== null && state().live?.agentBusy !== true,
    goal: () => sessionOf(state().live?.modelTo),
    read: async () => {
      await model()?.refresh();
    },
  });
  const first = keepTryingToLoad({ state, isShown: () => model() !== null, model });
  const stop = store.subscribe((now, before) => {
    first.check();
    if (before.live && now.live?.modelTo !== before.live.modelTo) {
      clearTimeout(quietTimer);
      quietTimer = setTimeout(() => {
        quietTimer = undefined;
        current.check();
      }, QUIET_MS);
    }
    const isSame =
      now.live === before.live &&
      now.modelLoad === before.modelLoad &&
      now.modelRevision === before.modelRevision &&
      activeView(now) === activeView(before);
    if (!isSame) current.check();
  });
  return () => {
    stop();
    current.end();
    first.end();
    clearTimeout(quietTimer);
  };
}
