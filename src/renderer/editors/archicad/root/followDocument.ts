import type { ArchicadLiveState } from '../../../../shared/cad/archicad/link';
import { Owner } from '../../../../shared/lifecycle';
import { numberOr } from '../../../../shared/read';
import { isHttpUrl } from '../../../app/tabs/tabKinds';
import { eventsOf } from '../../kit/eventsOf';
import { type FollowedPlan, followPlan } from '../../kit/followPlan';
import { readArchicad } from '../archicadReads';
import type { ArchicadEditorStore } from '../editorTypes';
import { readingProgressOf } from './readingProgress';

/** Loads the project of a tab and keeps its plan up to date until the tab closes. */
export function followDocument(
  store: ArchicadEditorStore,
): Pick<FollowedPlan<never>, 'refresh' | 'retry' | 'end'> {
  const state = () => store.getState();
  const { src } = state();
  const owner = new Owner(`Archicad project ${src}`);
  const ours = eventsOf(src);

  const plan = followPlan({
    program: 'Archicad',
    state,
    setRefreshing: state().setRefreshing,
    onShown(isFirst) {
      if (isFirst) return;
      state().staleDatabases();
      state().bumpNavRevision();
    },
  });
  owner.own(plan.end);

  function applyLiveState(live: ArchicadLiveState): void {
    const wasLive = state().live?.state === 'live';
    state().setLive(live);
    plan.check();
    if (live.state === 'live' && !wasLive) {
      void readArchicad(src, 'GetProjectInfo').then((info) => {
        if (info) state().setTeamwork(info.isTeamwork === true);
      });
    }
  }

  const watch = () =>
    dolva.models.watchArchicad(src).then(
      (live) => {
        if (!owner.ended) applyLiveState(live);
      },
      // The editor itself then shows that the project isn't being followed.
      () => {},
    );

  /** Reads the scale of Archicad's window, because Archicad doesn't report when it is changed there. */
  async function readScale(): Promise<void> {
    const isOfPlan = () => state().live?.state === 'live' && state().live?.activeWindow === 'FloorPlan';
    if (!isOfPlan()) return;
    const scale = numberOr((await readArchicad(src, 'GetCurrentWindowDrawingScale'))?.scale, 0);
    if (!owner.ended && scale > 0 && isOfPlan()) state().setWindowScale(Math.round(scale));
  }

  const progress = readingProgressOf(store);
  owner.own(
    dolva.models.onPrepareProgress(ours(({ message, hint }) => progress.setState({ message, hint }))),
  );
  owner.own(
    store.subscribe((now, before) => {
      const startsLoading = now.phase === 'loading' && before.phase !== 'loading';
      if (startsLoading) progress.setState({}, true);
    }),
  );
  if (!isHttpUrl(src)) {
    owner.own(() => void dolva.models.unwatchArchicad(src));
    owner.own(dolva.models.onArchicadLive(ours(applyLiveState)));
    owner.own(
      dolva.models.onArchicadPatch(
        ours((patch) => {
          plan.takePatch(patch);
          state().staleDatabases();
        }),
      ),
    );
    owner.own(dolva.models.onArchicadEvent(ours((event) => state().noteEvent(event))));
    // When the user returns, for example after starting Archicad, the connection is checked immediately. The
    // core then also reads what Archicad doesn't report, such as layers.
    const noteReturn = () => {
      void watch();
      void readScale();
    };
    window.addEventListener('focus', noteReturn);
    owner.own(() => window.removeEventListener('focus', noteReturn));
    // Requested before the plan, so that the core reads the plan at a known revision.
    void watch();
  }
  void plan.load();
  return { refresh: plan.refresh, retry: plan.retry, end: owner.end };
}
