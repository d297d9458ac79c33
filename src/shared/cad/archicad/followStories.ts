import { roundTo } from '../../geometry/roundTo';
import { isRecord } from '../../isRecord';
import type { PlanStory } from '../plan';
import { findStory } from './storyNumbers';

type Fields = Readonly<Record<string, unknown>>;
/** The fields that identify a story, even after others were inserted or deleted. */
export type NumberedStory = Pick<PlanStory, 'index' | 'ifcId' | 'name' | 'level'>;

/** Fields of edits that contain the number of a story. */
const STORIES = ['story', 'floorIndex', 'floorInd'];
/** Fields of elements that contain an absolute height. Those of walls are relative to the story. */
const HEIGHTS = ['level', 'zCoordinate'];
/** Fields of new elements that contain a point with an absolute height. */
const POINTS = ['coordinates', 'begCoordinate', 'basePoint', 'point'];

/**
 * Returns an edit with the current numbers and heights of its stories. Somebody may have inserted or deleted a
 * story since the edit was made, and Archicad then renumbers the others. `before` are the stories at that time.
 * Returns null if a story of the edit has been deleted.
 */
export function followStories<Edit>(
  edit: Edit,
  before: readonly NumberedStory[],
  now: readonly NumberedStory[],
): Edit | null {
  let isLost = false;

  /** `rise` is the distance in metres by which the story of the enclosing record has moved up. */
  function follow(value: unknown, rise: number, isInWall: boolean): unknown {
    if (Array.isArray(value)) return value.map((each) => follow(each, rise, isInWall));
    if (!isRecord(value)) return value;
    const isWall = isInWall || value.kind === 'Wall';
    const field = STORIES.find((name) => typeof value[name] === 'number');
    const old = field && before.find(({ index }) => index === value[field]);
    const story = old && (findStory(old, now) ?? findRecreated(old, before, now));
    if (old && !story) isLost = true;
    const by = old && story && !isWall ? story.level - old.level : rise;
    return { ...followFields(value, by, isWall), ...(field && story && { [field]: story.index }) };
  }

  const followFields = (fields: Fields, rise: number, isWall: boolean): Fields =>
    Object.fromEntries(
      Object.entries(fields).map(([name, value]) => {
        if (HEIGHTS.includes(name) && typeof value === 'number') return [name, roundTo(value + rise, 9)];
        if (POINTS.includes(name) && isRecord(value) && typeof value.z === 'number') {
          return [name, { ...value, z: roundTo(value.z + rise, 9) }];
        }
        return [name, follow(value, rise, isWall)];
      }),
    );

  // The cast is safe, because only numbers have changed.
  const current = follow(edit, 0, false) as Edit;
  return isLost ? null : current;
}

/** Finds the story that has replaced a deleted one, such as after its creation was undone and redone. */
const findRecreated = (
  { index, name }: NumberedStory,
  before: readonly NumberedStory[],
  now: readonly NumberedStory[],
): NumberedStory | undefined =>
  now.find((story) => story.index === index && story.name === name && !findStory(story, before));
