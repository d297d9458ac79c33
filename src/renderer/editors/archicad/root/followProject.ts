import { toast } from 'sonner';
import type { ArchicadLiveState, ArchicadPlanPatch } from '../../../../shared/cad/archicad/link';
import { Owner, type Stop } from '../../../../shared/lifecycle';
import { coreErrorMessage } from '../../../app/backend/coreErrorMessage';
import { pause } from '../../../app/backend/pause';
import { isHttpUrl } from '../../../app/tabs/tabKinds';
import { readPreparedPlan } from '../../kit/preparedPlan';
import { sessionOf } from '../../kit/revisions';
import { readArchicad } from '../archicadReads';
import type { ArchicadEditorStore } from '../editorTypes';

/** As long may the first look at Archicad keep a plan waiting that lies ready on disk. */
const WATCH_FIRST_MS = 150;

export interface FollowedProject {
  /** Reads the whole project from Archicad again. */
  refresh(): Promise<void>;
  /** Begins anew after a failure. */
  retry(): void;
  readonly end: Stop;
}

/** Loads the project of a tab and keeps its plan as Archicad has it, until the tab closes. */
export function followProject(store: ArchicadEditorStore): FollowedProject {
  const state = () => store.getState();
  const { src } = state();
  const isWeb = isHttpUrl(src);
  const owner = new Owner(`Archicad project ${src}`);
  const ours =
    <Event extends { readonly path: string }>(take: (event: Event) => void) =>
    (event: Event) => {
      if (event.path === src) take(event);
    };

  let reading: AbortController | null = null;
  /** What happens while a plan is read, which may be in it or not. */
  let meanwhile: ArchicadPlanPatch[] = [];
  /** The session of the link in which every change since the plan was read has reached us. */
  let caughtUpIn: string | null = null;

  async function read(force: boolean): Promise<void> {
    reading?.abort();
    const mine = new AbortController();
    reading = mine;
    meanwhile = [];
    const session = sessionOf(state().live?.revision);
    try {
      const { prepared, plan } = await readPreparedPlan(src, force ? { force } : {}, mine.signal);
      if (!plan) {
        if (!force) state().setBlocked(prepared);
        else toast.error(prepared.message ?? 'Could not refresh from Archicad');
      } else {
        state().setPlan(plan, prepared);
        for (const patch of meanwhile) state().applyPatch(patch);
      }
      // The last plan on disk may be older than the link. One that Archicad refused to replace is told as such.
      const isCurrent = prepared.source === 'converted' || (force && prepared.warning !== undefined);
      // The link may have begun only after the reading was asked for, and still before it.
      caughtUpIn = isCurrent || !plan ? (sessionOf(prepared.revision) ?? session) : null;
    } catch (error) {
      if (mine.signal.aborted) return;
      const message = coreErrorMessage(error) || 'Could not read the plan';
      if (force) toast.error(`Could not refresh from Archicad: ${message}`);
      else state().setError(message);
      caughtUpIn = session;
    } finally {
      if (reading === mine) reading = null;
    }
  }

  async function load(): Promise<void> {
    state().startLoading();
    await read(false);
    catchUp();
  }

  async function refresh(): Promise<void> {
    const { phase, refreshing } = state();
    if (phase !== 'ready') {
      retry();
      return;
    }
    if (refreshing) return;
    state().setRefreshing(true);
    const session = sessionOf(state().live?.revision);
    await read(true);
    if (owner.ended) return;
    state().setRefreshing(false);
    state().staleDatabases();
    state().bumpNavRevision();
    state().markStale3d();
    // Archicad may have been started anew meanwhile.
    if (sessionOf(state().live?.revision) !== session) catchUp();
  }

  function retry(): void {
    if (!isWeb) void dolva.models.cancelPrepare(src);
    void load();
  }

  /** Patches tell only what changed since the link began: what happened before is read. */
  function catchUp(): void {
    const { live, phase } = state();
    const session = live?.state === 'live' ? sessionOf(live.revision) : null;
    if (owner.ended || phase !== 'ready' || reading || live?.agentBusy) return;
    if (session !== null && session !== caughtUpIn) void refresh();
  }

  function takeLive(live: ArchicadLiveState): void {
    const wasLive = state().live?.state === 'live';
    state().setLive(live);
    catchUp();
    if (live.state === 'live' && !wasLive) {
      void readArchicad(src, 'GetProjectInfo').then((info) => {
        if (info) state().setTeamwork(info.isTeamwork === true);
      });
    }
  }

  function watch(): Promise<void> {
    return dolva.models.watchArchicad(src).then(
      (live) => {
        if (!owner.ended) takeLive(live);
      },
      // The editor then says itself that nobody follows the project.
      () => {},
    );
  }

  async function start(): Promise<void> {
    await Promise.race([watch(), pause(WATCH_FIRST_MS, new AbortController().signal)]);
    if (!owner.ended) await load();
  }

  owner.own(() => reading?.abort());
  owner.own(dolva.models.onPrepareProgress(ours(({ message, hint }) => state().pushProgress(message, hint))));
  if (isWeb) void load();
  else {
    owner.own(() => void dolva.models.unwatchArchicad(src));
    owner.own(dolva.models.onArchicadLive(ours(takeLive)));
    owner.own(
      dolva.models.onArchicadPatch(
        ours((patch) => {
          if (reading) meanwhile.push(patch);
          state().applyPatch(patch);
          state().staleDatabases();
        }),
      ),
    );
    owner.own(dolva.models.onArchicadEvent(ours((event) => state().noteEvent(event))));
    // Whoever comes back from starting Archicad need not wait until the link looks for it again.
    const lookAgain = () => {
      if (state().live?.state !== 'live') void watch();
    };
    window.addEventListener('focus', lookAgain);
    owner.own(() => window.removeEventListener('focus', lookAgain));
    void start();
  }
  return { refresh, retry, end: owner.end };
}
