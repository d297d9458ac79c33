import type { PlanDocument } from '../../../../shared/cad/plan';
import { stylesOf } from '../canvas/useShownScene';
import type { ArchicadEditorState } from '../editorTypes';
import { type PlannedChanges, plannedChanges } from '../edits/optimisticEdits';
import { activeDatabaseId, activePlan } from '../store/readers';

interface Visible extends Pick<ArchicadEditorState, 'hiddenLayers'>, Pick<PlannedChanges, 'deleted'> {
  readonly visible: PlanDocument;
}

const cache = new WeakMap<PlanDocument, Visible>();

/**
 * Returns the plan of the active view without hidden elements, so that tools use only what the user sees. The
 * result stays the same object until something changes, because each new plan needs a new snap index.
 */
export function visiblePlan(state: ArchicadEditorState): PlanDocument | null {
  const plan = activePlan(state);
  if (!plan) return null;
  const { hiddenLayers } = state;
  const { deleted } = plannedChanges(state, plan, activeDatabaseId(state));
  const known = cache.get(plan);
  if (known?.hiddenLayers === hiddenLayers && known.deleted === deleted) return known.visible;
  const layers = stylesOf(plan, hiddenLayers).hiddenLayers;
  const ids = new Set(deleted);
  const elements = plan.elements.filter(({ guid, layer }) => !layers.has(layer) && !ids.has(guid));
  const visible = elements.length === plan.elements.length ? plan : { ...plan, elements };
  cache.set(plan, { hiddenLayers, deleted, visible });
  return visible;
}
