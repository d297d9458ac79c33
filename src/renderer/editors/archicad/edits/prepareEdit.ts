import type { ArchicadOp } from '../../../../shared/cad/archicad/operations';
import { refusedEdit } from '../../kit/edits/outcome';
import type { ArchicadEditorState, ArchicadOutcome, PendingEdit } from '../editorTypes';
import { dropOwnedIds } from '../geometry/openings';
import { planOfDatabase, unsentReason } from '../store/readers';
import { editLabel } from './labels';
import { applyOpeningRules } from './openingRules';
import { elementTypesOf, isTransformSpec, operationsOf, specNeedsElements } from './operations';

/** An edit that can be sent now. */
export interface PreparedEdit {
  readonly label: string;
  readonly operations: readonly ArchicadOp[];
  /** Types of the edited elements, keyed by their ids. */
  readonly types: ReadonlyMap<string, string>;
}

/**
 * Translates an edit into operations for the core. Returns the outcome instead if the edit can't be sent now.
 * `mustWait`: whether an older edit of the same elements is still waiting.
 */
export function prepareEdit(
  state: ArchicadEditorState,
  { spec, ids, databaseId }: PendingEdit,
  mustWait: boolean,
): PreparedEdit | ArchicadOutcome {
  const { live } = state;
  // The drawing that the edit was made in. Another one may be shown by now.
  const plan = planOfDatabase(state, databaseId);
  const acting = isTransformSpec(spec) && plan ? dropOwnedIds(plan, ids) : ids;
  if (specNeedsElements(spec) && acting.length === 0) return refusedEdit('Select elements first.');
  const label = editLabel(spec, acting);
  const unsent = unsentReason(live);
  if (unsent !== null) return refusedEdit(`${label}: ${unsent}`, true);
  if (live?.agentBusy || mustWait) return { status: 'waiting' };
  const rules = plan ? applyOpeningRules(plan, spec, ids) : {};
  if (rules.refusal) return refusedEdit(rules.refusal);
  const types = elementTypesOf(plan, acting);
  const operations = rules.operations ?? operationsOf(spec, acting, types);
  if (operations.length === 0) {
    const isGone = acting.length > 0 && types.size === 0;
    const reason = isGone ? 'no longer in the project.' : 'nothing to change for these elements.';
    return refusedEdit(`${label}: ${reason}`);
  }
  return { label, operations, types };
}
