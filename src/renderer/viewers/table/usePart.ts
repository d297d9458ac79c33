import { useEffect, useState } from 'react';
import type { DocumentTab } from '../../app/tabs/EditorTabsStore';
import { perVersion } from '../../app/tabs/perVersion';

const placeOf = perVersion(() => ({ index: 0 }));

export interface ShownPart<Part> {
  readonly index: number;
  readonly part: Part;
}

/**
 * Loads one page or sheet of a file, and returns it with a function that switches to another. The previous
 * part stays until the new one has loaded.
 */
export function usePart<Part>(
  tab: DocumentTab,
  load: ((index: number) => Promise<Part>) | undefined,
): readonly [shown: ShownPart<Part> | null, show: (index: number) => void] {
  const place = placeOf(tab);
  const [index, setIndex] = useState(place.index);
  const [shown, setShown] = useState<ShownPart<Part> | null>(null);
  useEffect(() => {
    let wanted = true;
    load?.(index).then(
      (part) => {
        if (wanted) setShown({ index, part });
      },
      // An error thrown while rendering reaches the error boundary around the viewer.
      (error: unknown) =>
        wanted &&
        setShown(() => {
          throw error;
        }),
    );
    return () => {
      wanted = false;
    };
  }, [load, index]);
  const show = (next: number) => {
    place.index = next;
    setIndex(next);
  };
  return [shown, show];
}
