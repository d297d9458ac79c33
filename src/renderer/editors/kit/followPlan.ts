import { toast } from 'sonner';
import type { LiveState } from '../../../shared/cad/live';
import type { PlanDocument } from '../../../shared/cad/plan';
import {
  canTakePatch,
  covers,
  type PatchReach,
  parseRevision,
  sessionOf,
} from '../../../shared/cad/revision';
import { Owner, type Stop } from '../../../shared/lifecycle';
import type { PrepareOptions, PrepareResult } from '../../../shared/records/models';
import { coreErrorMessage } from '../../app/backend/coreErrorMessage';
import { isHttpUrl } from '../../app/tabs/tabKinds';
import { keepCurrent } from './keepCurrent';
import { readPreparedPlan } from './preparedPlan';

/** State of the plan in an editor. */
export interface PlanState {
  readonly src: string;
  readonly phase: 'loading' | 'ready' | 'blocked' | 'error';
  readonly plan: PlanDocument | null;
  readonly live: LiveState | null;
  /** Why the last refresh returned nothing newer than the current plan; null if it succeeded. */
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
  /** Name of the program in messages. */
  readonly program: string;
  readonly state: () => PlanState & PlanActions<Patch>;
  /** Called when a refresh of the current plan starts and ends. */
  readonly setRefreshing: (isRefreshing: boolean) => void;
  /** Called after a plan has been read. `isFirst` is false if it replaces an earlier one. */
  readonly onShown: (isFirst: boolean) => void;
}

export interface FollowedPlan<Patch> {
  /** Loads the plan for the first time, or after a failure. */
  load(): Promise<void>;
  /** Reads the whole project from its program again. */
  refresh(): Promise<void>;
  /** Cancels the current attempt and loads the plan again. */
  retry(): void;
  /** Checks whether the plan is current. Must be called when the state of the live connection has changed. */
  check(): void;
  takePatch(patch: Patch): void;
  readonly end: Stop;
}

const shownPlan = ({ phase, plan }: Pick<PlanState, 'phase' | 'plan'>) => (phase === 'ready' ? plan : null);

/**
 * Whether the plan is stale, so that it must be read again: it lacks changes that no patch will deliver. False
 * if the program reports no revisions to compare.
 */
export function isPlanStale(state: Pick<PlanState, 'phase' | 'plan' | 'live'>): boolean {
  const plan = shownPlan(state);
  if (state.live?.state !== 'live') return false;
  const { patchedTo } = state.live;
  return !plan || (parseRevision(patchedTo) !== null && !covers(plan.revision, patchedTo));
}

/**
 * Returns a note that says how old a stale plan is and why there is no newer one; null while the plan is
 * current.
 */
export function stalePlanNote(state: PlanState): string | null {
  const { plan, live, unread } = state;
  if (!plan || unread === null || (live?.state === 'live' && !isPlanStale(state))) return null;
  return `Showing the plan as it was ${momentText(new Date(plan.createdAt))}. ${unread}`;
}

function momentText(moment: Date): string {
  const time = moment.toLocaleTimeString([], { hour: '2-digit', minute: '2-digit' });
  const isToday = moment.toDateString() === new Date().toDateString();
  return isToday ? `at ${time}` : `on ${moment.toLocaleDateString()} at ${time}`;
}

/** Loads the plan of a project, and reads it again whenever it is stale. */
export function followPlan<Patch extends { readonly reach?: PatchReach }>(
  following: Following<Patch>,
): FollowedPlan<Patch> {
  const { program, state, setRefreshing, onShown } = following;
  const { src } = state();
  const owner = new Owner(`plan of ${src}`);
  let reading: AbortController | null = null;
  /** Patches that arrived while the plan was being read. The new plan may already include them. */
  let newPatches: Patch[] = [];

  const current = keepCurrent({
    isStale: () => isPlanStale(state()),
    mayRead: () => reading === null && state().live?.agentBusy !== true,
    goal: () => sessionOf(state().live?.patchedTo),
    read: async () => {
      const needs = shownPlan(state()) && state().live?.patchedTo;
      await read(needs ? { needs } : {});
    },
  });
  owner.own(current.end);
  owner.own(() => reading?.abort());

  /** Returns why no newer plan was read. Returns null on success, or if another read has started. */
  async function read(options: PrepareOptions): Promise<string | null> {
    reading?.abort();
    const controller = new AbortController();
    reading = controller;
    newPatches = [];
    const shown = shownPlan(state());
    if (shown) setRefreshing(true);
    let unread: string | null = null;
    try {
      const { prepared, plan: read } = await readPreparedPlan(src, options, controller.signal);
      const isKept = prepared.source === 'cache';
      // A program without revisions has just returned its latest state, so the plan covers the requested
      // revision.
      const isUnnamed = read && !isKept && options.needs && !parseRevision(read.revision);
      const plan = isUnnamed ? { ...read, revision: options.needs } : read;
      if (!plan || isKept) unread = prepared.message ?? null;
      if (plan && (!shown || !isKept || covers(plan.revision, options.needs))) show(plan, prepared, !shown);
      else if (!shown) state().setBlocked(prepared);
    } catch (error) {
      if (controller.signal.aborted) return null;
      unread = coreErrorMessage(error) || 'Could not read the plan';
      if (!shown) state().setError(unread);
    }
    reading = null;
    if (shown) setRefreshing(false);
    state().setUnread(unread);
    current.check();
    return unread;
  }

  function show(plan: PlanDocument, prepared: PrepareResult, isFirst: boolean): void {
    state().setPlan(plan, prepared);
    // Patches are applied to the stored plan in order, so it includes all of them up to the last one that is
    // older than the plan.
    const known = newPatches.findLastIndex(({ reach }) => reach && !canTakePatch(plan.revision, reach));
    for (const patch of newPatches.slice(known + 1)) state().applyPatch(patch);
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
    check: current.check,
    takePatch(patch) {
      if (reading) newPatches.push(patch);
      if (!patch.reach || canTakePatch(shownPlan(state())?.revision, patch.reach)) state().applyPatch(patch);
      current.check();
    },
    end: owner.end,
  };
}
