import { findStory } from '../../../../shared/cad/archicad/storyNumbers';
import type { PlanStory } from '../../../../shared/cad/plan';
import { isRecord } from '../../../../shared/isRecord';
import type { PendingEdit } from '../editorTypes';
import { roundCoord } from '../geometry/points';

type Fields = Readonly<Record<string, unknown>>;

export const STORY_LOST = 'its story is no longer in the project.';

/** Fields of edits that contain the number of a story. */
const STORIES = ['story', 'floorIndex', 'floorInd'];
/** Fields of elements that contain an absolute height. Those of walls are relative to the story. */
const HEIGHTS = ['level', 'zCoordinate'];
/** Fields of new elements that contain a point with an absolute height. */
const POINTS = ['coordinates', 'begCoordinate', 'basePoint', 'point'];

/**
 * Returns an edit with the current numbers and heights of its stories. While the edit waits, somebody may insert or
 * delete a story, and Archicad then renumbers the others. Returns null if a story of the edit has been deleted.
 */
export function onCurrentStories<Edit extends Pick<PendingEdit, 'spec' | 'stories'>>(
  edit: Edit,
  now: readonly Pick<PlanStory, 'index' | 'ifcId' | 'level'>[],
): Edit | null {
  const { stories = [] } = edit;
  const isWall = edit.spec.op === 'create' && edit.spec.kind === 'Wall';
  let isLost = false;

  /** `rise` is the distance in metres by which the story of the enclosing record has moved up. */
  function follow(value: unknown, rise: number): unknown {
    if (Array.isArray(value)) return value.map((each) => follow(each, rise));
    if (!isRecord(value)) return value;
    const field = STORIES.find((name) => typeof value[name] === 'number');
    const before = field && stories.find(({ index }) => index === value[field]);
    const story = before && findStory(before, now);
    if (before && !story) isLost = true;
    const by = before && story && !isWall ? story.level - before.level : rise;
    return { ...followFields(value, by), ...(field && story && { [field]: story.index }) };
  }

  const followFields = (fields: Fields, rise: number): Fields =>
    Object.fromEntries(
      Object.entries(fields).map(([name, value]) => {
        if (HEIGHTS.includes(name) && typeof value === 'number') return [name, roundCoord(value + rise)];
        if (POINTS.includes(name) && isRecord(value) && typeof value.z === 'number') {
          return [name, { ...value, z: roundCoord(value.z + rise) }];
        }
        return [name, follow(value, rise)];
      }),
    );

  const spec = follow(edit.spec, 0) as PendingEdit['spec'];
  return isLost ? null : { ...edit, spec };
}
