import { toast } from 'sonner';
import type { LiveState } from '../../../shared/cad/live';
import type { PlanDocument } from '../../../shared/cad/plan';
import { canTakePatch, covers, type PatchReach, parseRevision } from '../../../shared/cad/revision';
import { Owner, type Stop } from '../../../shared/lifecycle';
import type { PrepareOptions, PrepareResult } from '../../../shared/records/models';
import { coreErrorMessage } from '../../app/backend/coreErrorMessage';
import { isHttpUrl } from '../../app/tabs/tabKinds';
import { keepCurrent } from './keepCurrent';
import { readPreparedPlan } from './preparedPlan';

/** What an editor knows of the plan that it shows. */
export interface PlanState {
  readonly src: string;
  readonly phase: 'loading' | 'ready' | 'blocked' | 'error';
  readonly plan: PlanDocument | null;
  readonly live: LiveState | null;
  /** Why the last reading brought nothing newer than what is shown; null if it did. */
  readonly unread: string | null;
}

interface PlanActions<Patch> {
  startLoading(): void;
  setPlan(plan: PlanDocument, prepared: PrepareResult | null): void;
  setBlocked(prepared: PrepareResult): void;
  setError(message: string): void;
  setUnread(reason: string | null): void;
  applyPatch(patch: Patch): void;
}

interface Following<Patch> {
  /** The program as users know it. */
  readonly program: string;
  readonly state: () => PlanState & PlanActions<Patch>;
  /** Called when the plan on screen begins to be read again, and when that has ended. */
  readonly setRefreshing: (isRefreshing: boolean) => void;
  /** Called after a plan was read, whether it is the first or has taken the place of another. */
  readonly onShown: (isFirst: boolean) => void;
}

export interface FollowedPlan<Patch> {
  /** For the first time, or after a failure. */
  load(): Promise<void>;
  /** Reads the whole project from its program again. */
  refresh(): Promise<void>;
  /** Begins again after a failure. */
  retry(): void;
  /** Call it when the state of the link has changed. */
  look(): void;
  takePatch(patch: Patch): void;
  readonly end: Stop;
}

const shownPlan = ({ phase, plan }: Pick<PlanState, 'phase' | 'plan'>) => (phase === 'ready' ? plan : null);

/** Whether a plan lacks something that no patch will bring. Without revisions to compare, nobody can tell. */
export function isPlanBehind(state: Pick<PlanState, 'phase' | 'plan' | 'live'>): boolean {
  const plan = shownPlan(state);
  if (state.live?.state !== 'live') return false;
  const { patchedTo } = state.live;
  return !plan || (parseRevision(patchedTo) !== null && !covers(plan.revision, patchedTo));
}

/** Says above the drawing which state is shown, and why a newer one isn't there yet; null while the plan is current. */
export function behindLine(state: PlanState): string | null {
  const { plan, live, unread } = state;
  if (!plan || unread === null || (live?.state === 'live' && !isPlanBehind(state))) return null;
  return `Showing the plan as it was ${momentText(new Date(plan.createdAt))}. ${unread}`;
}

function momentText(moment: Date): string {
  const time = moment.toLocaleTimeString([], { hour: '2-digit', minute: '2-digit' });
  const isToday = moment.toDateString() === new Date().toDateString();
  return isToday ? `at ${time}` : `on ${moment.toLocaleDateString()} at ${time}`;
}

/** Reads the plan of a project, and again whenever it is behind its program. */
export function followPlan<Patch extends { readonly reach?: PatchReach }>(
  following: Following<Patch>,
): FollowedPlan<Patch> {
  const { program, state, setRefreshing, onShown } = following;
  const { src } = state();
  const owner = new Owner(`plan of ${src}`);
  let reading: AbortController | null = null;
  /** Patches that arrive while a plan is read, which may have them or not. */
  let meanwhile: Patch[] = [];

  const current = keepCurrent({
    isBehind: () => isPlanBehind(state()),
    mayRead: () => reading === null && state().live?.agentBusy !== true,
    goal: () => parseRevision(state().live?.patchedTo)?.session ?? null,
    read: async () => {
      const needs = shownPlan(state()) && state().live?.patchedTo;
      await read(needs ? { needs } : {});
    },
  });
  owner.own(current.end);
  owner.own(() => reading?.abort());

  /** Returns why there is no newer plan than before; null if there is one, or somebody else reads by now. */
  async function read(options: PrepareOptions): Promise<string | null> {
    reading?.abort();
    const mine = new AbortController();
    reading = mine;
    meanwhile = [];
    const shown = shownPlan(state());
    if (shown) setRefreshing(true);
    let unread: string | null = null;
    try {
      const { prepared, plan: read } = await readPreparedPlan(src, options, mine.signal);
      const isKept = prepared.source === 'cache';
      // A program that reports no revision has just given all that was asked for.
      const isUnnamed = read && !isKept && options.needs && !parseRevision(read.revision);
      const plan = isUnnamed ? { ...read, revision: options.needs } : read;
      if (!plan || isKept) unread = prepared.message ?? null;
      if (plan && (!shown || !isKept || covers(plan.revision, options.needs))) show(plan, prepared, !shown);
      else if (!shown) state().setBlocked(prepared);
    } catch (error) {
      if (mine.signal.aborted) return null;
      unread = coreErrorMessage(error) || 'Could not read the plan';
      if (!shown) state().setError(unread);
    }
    reading = null;
    if (shown) setRefreshing(false);
    state().setUnread(unread);
    current.look();
    return unread;
  }

  function show(plan: PlanDocument, prepared: PrepareResult, isFirst: boolean): void {
    state().setPlan(plan, prepared);
    // The core puts patches into its plan in their order, so this one has all up to the last that is older.
    const known = meanwhile.findLastIndex(({ reach }) => reach && !canTakePatch(plan.revision, reach));
    for (const patch of meanwhile.slice(known + 1)) state().applyPatch(patch);
    onShown(isFirst);
  }

  async function load(): Promise<void> {
    state().startLoading();
    await read({});
  }

  function retry(): void {
    if (!isHttpUrl(src)) void dolva.models.cancelPrepare(src);
    void load();
  }

  return {
    load,
    retry,
    async refresh() {
      if (state().phase !== 'ready') return retry();
      const unread = await read({ force: true });
      if (unread !== null && !owner.ended) toast.error(`Could not refresh from ${program}: ${unread}`);
    },
    look: current.look,
    takePatch(patch) {
      if (reading) meanwhile.push(patch);
      if (!patch.reach || canTakePatch(shownPlan(state())?.revision, patch.reach)) state().applyPatch(patch);
      current.look();
    },
    end: owner.end,
  };
}
