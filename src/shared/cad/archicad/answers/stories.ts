import { filledOr, numberOr, recordsOf, textOr } from '../../../read';
import type { OpStory } from '../operations';

/** A story as Archicad reports it. Lengths are in metres. */
export interface ArchicadStory extends OpStory {
  readonly height: number;
  readonly ifcId?: string;
}

export const DEFAULT_STORY_HEIGHT = 3;

/** Reads the stories in a response to "GetStories", lowest first. */
export function storiesIn(response: Readonly<Record<string, unknown>>): readonly ArchicadStory[] {
  return recordsOf(response.stories)
    .flatMap((entry): readonly ArchicadStory[] => {
      const index = numberOr(entry.index, null);
      if (index === null) return [];
      const ifcId = filledOr(entry.ifcId, undefined);
      return [
        {
          index,
          // An empty name stays empty, because all names are written back when a story is changed.
          name: textOr(entry.name, ''),
          level: numberOr(entry.level, 0),
          height: numberOr(entry.height, DEFAULT_STORY_HEIGHT),
          dispOnSections: entry.dispOnSections !== false,
          ...(ifcId !== undefined && { ifcId }),
        },
      ];
    })
    .sort((a, b) => a.index - b.index);
}

/** Returns the name to show for a story, with a fallback for stories without a name. */
export const storyTitle = ({ index, name }: Pick<OpStory, 'index' | 'name'>): string =>
  name || `Story ${index}`;

/** Returns the fields of a story that Archicad accepts. It computes the heights from the levels. */
export const writtenStory = ({ index, name, level, dispOnSections }: OpStory): OpStory => ({
  index,
  name,
  level,
  dispOnSections,
});
