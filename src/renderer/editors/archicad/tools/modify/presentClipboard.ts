import type { PlanElement, PlanPoint } from '../../../../../shared/cad/plan';
import { pointDistance } from '../../../../../shared/geometry/rings';
import type { ArchicadEditorState, EditorClipboard } from '../../editorTypes';
import { plannedChanges } from '../../edits/optimisticEdits';
import { centreOfElements } from '../../geometry/outlines';
import { planOfDatabase } from '../../store/readers';

/** Distance in metres below which two positions count as the same. */
const SAME_PLACE = 0.001;

/**
 * Returns the clipboard with the present position and story of its elements, which may have been moved since they
 * were copied. Cut elements count as cut again once their paste has been undone.
 */
export function presentClipboard(state: ArchicadEditorState): EditorClipboard | null {
  const { clipboard, pending } = state;
  if (!clipboard) return null;
  const elements = clipboardElements(state, clipboard);
  const { movedFrom } = clipboard;
  if (movedFrom?.elements.some((element) => elements.includes(element))) {
    // The plan doesn't contain the paste. It will soon, unless the paste was held back and then discarded, or its
    // response got lost.
    const isMissing = !movedFrom.isConfirmed && !pending.some(({ spec }) => spec.op === 'ac.paste');
    return isMissing ? movedFrom.clipboard : clipboard;
  }
  const base = presentCentre(state, clipboard, elements);
  if (!base) return clipboard;
  const isBack =
    movedFrom &&
    pointDistance(base, movedFrom.clipboard.base) < SAME_PLACE &&
    hasSameStories(elements, movedFrom.elements);
  // Elements stay selected when another story is opened, so they need not be from the one where they were copied.
  const [story = clipboard.story, ...others] = new Set(elements.map((element) => element.story));
  const present = isBack ? movedFrom.clipboard : clipboard;
  return { ...present, base, ...(others.length === 0 && { story }) };
}

/** Returns the elements of the clipboard that are still in the plan. */
export function clipboardElements(
  state: ArchicadEditorState,
  { ids, databaseId }: EditorClipboard,
): readonly PlanElement[] {
  const copied = new Set(ids);
  const plan = planOfDatabase(state, databaseId ?? null);
  return plan?.elements.filter(({ guid }) => copied.has(guid)) ?? [];
}

/** Returns the centre of the elements after all movements that have been sent to Archicad. */
function presentCentre(
  state: ArchicadEditorState,
  { databaseId: database }: EditorClipboard,
  elements: readonly PlanElement[],
): PlanPoint | null {
  const databaseId = database ?? null;
  const plan = planOfDatabase(state, databaseId);
  if (!plan) return null;
  const { moved } = plannedChanges(state, plan, databaseId);
  return centreOfElements(elements, ({ guid }) => moved.find(({ ids }) => ids.has(guid))?.map);
}

function hasSameStories(elements: readonly PlanElement[], before: readonly PlanElement[]): boolean {
  const stories = new Map(before.map(({ guid, story }) => [guid, story]));
  return elements.every(({ guid, story }) => stories.get(guid) === story);
}
