import { followStories } from '../../../../shared/cad/archicad/followStories';
import type { PlanStory } from '../../../../shared/cad/plan';
import type { PendingEdit } from '../editorTypes';

export const STORY_LOST = 'its story is no longer in the project.';

/**
 * Returns an edit with the current numbers and heights of its stories, which may have changed while it was
 * waiting. Returns null if a story of the edit has been deleted.
 */
export function onCurrentStories<Edit extends Pick<PendingEdit, 'spec' | 'stories'>>(
  edit: Edit,
  now: readonly PlanStory[],
): Edit | null {
  const spec = followStories(edit.spec, edit.stories ?? [], now);
  return spec && { ...edit, spec, stories: now };
}
