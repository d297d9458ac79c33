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

/** Reads the plans of single views of Revit, each when it is first shown. */
export function followViewPlans(store: RevitDocStore): Stop {
  const state = () => store.getState();
  const { src } = state();
  /** How often the model had been read again when each view was read. */
  const readAt = new Map<string, number>();

  async function read(view: RevitOpenView, story: number): Promise<void> {
    const { planRefreshes, setViewPlan } = state();
    const isForced = planRefreshes > (readAt.get(view.id) ?? 0);
    readAt.set(view.id, planRefreshes);
    const viewId = view.viewId ?? null;
    setViewPlan(view.id, { ...NOTHING, status: 'loading', viewId, viewName: view.title });
    const kind = view.kind === 'ceiling' ? 'ceiling' : 'floor';
    try {
      const answer = await dolva.models.readRevitViewPlan(src, { story, viewId, kind }, isForced);
      if (answer.status === 'ready') {
        const { elements, viewId: id, viewName, cutHeight, scale, sheet, revision, warning } = answer;
        setViewPlan(view.id, {
          status: 'ready',
          elements,
          viewId: id,
          viewName,
          cutHeight,
          scale,
          sheet,
          revision,
          ...(warning && { message: warning }),
        });
        return;
      }
      const { message } = answer;
      const status = answer.status === 'none' ? 'none' : 'failed';
      setViewPlan(view.id, { ...NOTHING, status, message });
      if (status === 'failed') toast.message(message);
    } catch (error) {
      setViewPlan(view.id, { ...NOTHING, status: 'failed', message: coreErrorMessage(error) });
    }
  }

  const look = () => {
    const view = activeRevitView(state());
    if (state().phase !== 'ready' || !view || view.story === null || !usesViewPlan(view)) return;
    if (!state().viewPlans.has(view.id)) void read(view, view.story);
  };
  return store.subscribe((now, before) => {
    const isSame =
      now.activeViewId === before.activeViewId &&
      now.phase === before.phase &&
      now.viewPlans === before.viewPlans;
    if (!isSame) look();
  });
}
