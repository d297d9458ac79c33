import type { PlanElement } from '../../../../../shared/cad/plan';
import { pointDistance } from '../../../../../shared/geometry/rings';
import type { ArchicadEditorState, EditorClipboard } from '../../editorTypes';
import { plannedChanges } from '../../edits/optimisticEdits';
import { centreOfElements } from '../../geometry/outlines';
import { planOfDatabase } from '../../store/readers';

/** Distance in metres below which two positions count as the same. */
const SAME_PLACE = 0.001;

/**
 * Returns the clipboard with the present position and story of its elements, which may have been moved since they
 * were copied. Cut elements count as cut while they lie where they were cut, so also after an undo of their paste.
 */
export function presentClipboard(state: ArchicadEditorState): EditorClipboard | null {
  const { clipboard } = state;
  const databaseId = clipboard?.databaseId ?? null;
  const plan = planOfDatabase(state, databaseId);
  if (!clipboard || !plan) return clipboard;
  const copied = new Set(clipboard.ids);
  const elements = plan.elements.filter(({ guid }) => copied.has(guid));
  const { moved } = plannedChanges(state, plan, databaseId);
  const base = centreOfElements(elements, ({ guid }) => moved.find(({ ids }) => ids.has(guid))?.map);
  if (!base) return clipboard;
  const story = storyOfElements(elements) ?? clipboard.story;
  const isInPlace = pointDistance(base, clipboard.base) < SAME_PLACE && story === clipboard.story;
  return { ...clipboard, base, story, cut: clipboard.cut && isInPlace };
}

/** Returns the story of the elements, or undefined if they are on several stories. */
export function storyOfElements(elements: readonly PlanElement[]): number | undefined {
  const [story, ...others] = new Set(elements.map((element) => element.story));
  return others.length === 0 ? story : undefined;
}
