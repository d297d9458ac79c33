import { toast } from 'sonner';
import type { Stop } from '../../../../shared/lifecycle';
import { coreErrorMessage } from '../../../app/backend/coreErrorMessage';
import type { RevitDocStore, RevitOpenView, RevitShownPlan } from '../editorTypes';
import { activeRevitView, usesViewPlan } from '../store/views';

const NOTHING: Omit<RevitShownPlan, 'status'> = {
  elements: [],
  viewId: null,
  viewName: null,
  cutHeight: null,
  scale: null,
  sheet: null,
  revision: null,
};

/** Until a view is read again that could not be read as it is now. */
const AGAIN_MS = 10_000;

/** Reads the plans of single views of Revit, each when it is first shown, and until it is as in Revit. */
export function followViewPlans(store: RevitDocStore): Stop {
  const state = () => store.getState();
  const { src } = state();
  /** How often the model had been read again when each view was read. */
  const readAt = new Map<string, number>();
  let timer: ReturnType<typeof setTimeout> | undefined;

  async function read(view: RevitOpenView, story: number): Promise<void> {
    const { planRefreshes, setViewPlan } = state();
    const isForced = planRefreshes > (readAt.get(view.id) ?? 0);
    readAt.set(view.id, planRefreshes);
    const viewId = view.viewId ?? null;
    setViewPlan(view.id, { ...NOTHING, status: 'loading', viewId, viewName: view.title });
    const shown = await ask(view, story, isForced);
    if (shown.status === 'failed' && shown.message) toast.message(shown.message);
    setViewPlan(view.id, shown);
  }

  /** Never rejects. */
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

  /** What is shown stays meanwhile, and afterwards if there is nothing better. */
  async function askAgain(view: RevitOpenView, story: number): Promise<void> {
    const before = state().viewPlans.get(view.id);
    const shown = await ask(view, story, false);
    if (state().viewPlans.get(view.id) !== before) return;
    if (shown.status === 'ready' || before?.status !== 'ready') state().setViewPlan(view.id, shown);
    else look();
  }

  function look(): void {
    clearTimeout(timer);
    const view = activeRevitView(state());
    if (state().phase !== 'ready' || !view || view.story === null || !usesViewPlan(view)) return;
    const { story } = view;
    const shown = state().viewPlans.get(view.id);
    if (!shown) void read(view, story);
    else if (!isCurrent(shown)) timer = setTimeout(() => void askAgain(view, story), AGAIN_MS);
  }

  const stop = store.subscribe((now, before) => {
    const isSame =
      now.activeViewId === before.activeViewId &&
      now.phase === before.phase &&
      now.viewPlans === before.viewPlans;
    if (!isSame) look();
  });
  return () => {
    stop();
    clearTimeout(timer);
  };
}

/** A message tells that a plan is an earlier one. */
const isCurrent = ({ status, message }: RevitShownPlan) =>
  status === 'loading' || status === 'none' || (status === 'ready' && message === undefined);
