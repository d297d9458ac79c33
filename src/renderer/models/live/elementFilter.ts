import type { SceneElement } from '../elements/SceneElement';
import type { HostModelView3DProps } from './hostViewTypes';
import { type IdCodec, tagsOf } from './idCodec';

type Filters = Pick<HostModelView3DProps, 'storyFilter' | 'hidden' | 'isolated'>;

/** Returns a function that decides whether an element is shown, or null if all are. */
export function elementFilter(
  { storyFilter, hidden, isolated }: Filters,
  codec: IdCodec,
): ((element: SceneElement) => boolean) | null {
  const tests: ((element: SceneElement) => boolean)[] = [];
  if (storyFilter) {
    const { ifcId, name } = storyFilter;
    tests.push(({ ref: { storey, storeyId } }) => {
      // Elements without a story are shown on every story.
      if (!storey && !storeyId) return true;
      return ifcId ? storeyId === ifcId : storey === name;
    });
  }
  if (hidden?.size) {
    const tags = tagsOf(codec, hidden);
    tests.push(({ id }) => !tags.has(id));
  }
  if (isolated) {
    const tags = tagsOf(codec, isolated);
    tests.push(({ id }) => tags.has(id));
  }
  return tests.length > 0 ? (element) => tests.every((test) => test(element)) : null;
}
