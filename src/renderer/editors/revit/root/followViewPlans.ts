import { toast } from 'sonner';
import { covers, parseRevision, sessionOf } from '../../../../shared/cad/revision';
import type { Stop } from '../../../../shared/lifecycle';
import { coreErrorMessage } from '../../../app/backend/coreErrorMessage';
import { keepCurrent } from '../../kit/keepCurrent';
import type { RevitDocStore, RevitOpenView, RevitShownPlan } from '../editorTypes';
import { activeRevitView, usesViewPlan } from '../store/readers';

const NOTHING: Omit<RevitShownPlan, 'status'> = {
  elements: [],
  viewId: null,
  viewName: null,
  cutHeight: null,
  scale: null,
  sheet: null,
  revision: null,
};

/** Loads the plans of single views when they are first shown, and again whenever they are stale. */
export function followViewPlans(store: RevitDocStore): Stop {
  const state = () => store.getState();
  const { src } = state();
  /** Number of model refreshes at the time when each view was read. */
  const readAt = new Map<string, number>();

  const shownView = (): (RevitOpenView & { readonly story: number }) | null => {
    const view = activeRevitView(state());
    if (state().phase !== 'ready' || !view || view.story === null || !usesViewPlan(view)) return null;
    return { ...view, story: view.story };
  };

  const current = keepCurrent({
    isStale() {
      const view = shownView();
      if (!view) return false;
      const shown = state().viewPlans.get(view.id);
      if (!shown || shown.status === 'failed') return true;
      const patchedTo = state().live?.patchedTo;
      // The plan has a message if the core could only return an earlier version of it.
      const isOld =
        shown.message !== undefined || (parseRevision(patchedTo) && !covers(shown.revision, patchedTo));
      return shown.status === 'ready' && Boolean(isOld);
    },
    mayRead: () => true,
    goal: () => `${state().activeViewId} ${sessionOf(state().live?.patchedTo)}`,
    async read() {
      const view = shownView();
      if (view) await read(view);
    },
  });

  /** Keeps showing the previous plan while reading, and afterwards if reading failed. */
  async function read(view: NonNullable<ReturnType<typeof shownView>>): Promise<void> {
    const { planRefreshes, setViewPlan } = state();
    const isForced = planRefreshes > (readAt.get(view.id) ?? 0);
    readAt.set(view.id, planRefreshes);
    const isFirst = !state().viewPlans.has(view.id);
    const viewId = view.viewId ?? null;
    if (isFirst) setViewPlan(view.id, { ...NOTHING, status: 'loading', viewId, viewName: view.title });
    const before = state().viewPlans.get(view.id);
    const shown = await ask(view, view.story, isForced);
    if (isFirst && shown.status === 'failed' && shown.message) toast.message(shown.message);
    if (state().viewPlans.get(view.id) !== before) return;
    if (shown.status === 'ready' || before?.status !== 'ready') setViewPlan(view.id, shown);
  }

  /** Requests the plan of a view. Never rejects. */
  async function ask(view: RevitOpenView, story: number, isForced: boolean): Promise<RevitShownPlan> {
    const kind = view.kind === 'ceiling' ? 'ceiling' : 'floor';
    const request = { story, viewId: view.viewId ?? null, kind } as const;
    try {
      const answer = await dolva.models.readRevitViewPlan(src, request, isForced);
      if (answer.status !== 'ready') {
        const { message } = answer;
        return { ...NOTHING, status: answer.status === 'none' ? 'none' : 'failed', message };
      }
      const { elements, viewId, viewName, cutHeight, scale, sheet, revision, warning } = answer;
      return {
        status: 'ready',
        elements,
        viewId,
        viewName,
        cutHeight,
        scale,
        sheet,
        revision,
        ...(warning && { message: warning }),
      };
    } catch (error) {
      return { ...NOTHING, status: 'failed', message: coreErrorMessage(error) };
    }
  }

  const stop = store.subscribe((now, before) => {
    const isSame =
      now.activeViewId === before.activeViewId &&
      now.phase === before.phase &&
      now.viewPlans === before.viewPlans &&
      now.live === before.live;
    if (!isSame) current.check();
  });
  return () => {
    stop();
    current.end();
  };
}
