import { covers, parseRevision } from '../../../../shared/cad/revision';
import type { Stop } from '../../../../shared/lifecycle';
import { keepCurrent } from '../../kit/keepCurrent';
import type { ArchicadEditor, ArchicadEditorState, ArchicadEditorStore } from '../editorTypes';
import { activeView } from '../store/readers';

/** Time in ms without changes after which the model is exported again. An export takes Archicad a while. */
const QUIET_MS = 4000;

type State = Pick<ArchicadEditorState, 'live' | 'modelReady' | 'modelRevision'>;

function isModelBehind({ live, modelReady, modelRevision }: State): boolean {
  if (!modelReady || live?.state !== 'live') return false;
  return parseRevision(live.modelTo) !== null && !covers(modelRevision, live.modelTo);
}

/** Exports the 3D model again when it is outdated and the user is looking at it. */
export function followModel3d(store: ArchicadEditorStore, model: ArchicadEditor['model']): Stop {
  const state = () => store.getState();
  let quietTimer: ReturnType<typeof setTimeout> | undefined;
  const current = keepCurrent({
    isBehind: () => isModelBehind(state()),
    mayRead: () => quietTimer === undefined && model() !== null && state().live?.agentBusy !== true,
    goal: () => parseRevision(state().live?.modelTo)?.session ?? null,
    read: async () => {
      await model()?.refresh();
    },
  });
  const stop = store.subscribe((now, before) => {
    if (before.live && now.live?.modelTo !== before.live.modelTo) {
      clearTimeout(quietTimer);
      quietTimer = setTimeout(() => {
        quietTimer = undefined;
        current.check();
      }, QUIET_MS);
    }
    const isSame =
      now.live === before.live &&
      now.modelReady === before.modelReady &&
      now.modelRevision === before.modelRevision &&
      activeView(now) === activeView(before);
    if (!isSame) current.check();
  });
  return () => {
    stop();
    current.end();
    clearTimeout(quietTimer);
  };
}
