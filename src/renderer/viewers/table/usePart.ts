import { useEffect, useState } from 'react';
import type { DocumentTab } from '../../app/tabs/EditorTabsStore';
import { TabState } from '../../app/tabs/TabState';

/** The pages or sheets of a file. */
export interface Parts<Part> {
  readonly count: number;
  /** Names of the sheets. Pages have none. */
  readonly names?: readonly string[];
  readonly load: (index: number) => Promise<Part>;
}

export interface ShownPart<Part> {
  readonly index: number;
  readonly part: Part;
}

/** The part that the user chose last in each tab. */
const places = new TabState((): { index: number; name: string | undefined } => ({
  index: 0,
  name: undefined,
}));

/**
 * Returns the part to show of a file that may have changed: the sheet with the same name, or else the part at
 * the same position, if it still exists.
 */
function keptIndex(tabId: string, { count, names = [] }: Parts<unknown>): number {
  const { index, name } = places.of(tabId);
  const named = name === undefined ? -1 : names.indexOf(name);
  return named >= 0 ? named : Math.max(0, Math.min(index, count - 1));
}

/**
 * Loads one page or sheet of a file, and returns it with a function that switches to another. The previous
 * part stays until the new one has loaded.
 */
export function usePart<Part>(
  tab: DocumentTab,
  parts: Parts<Part> | undefined,
): readonly [shown: ShownPart<Part> | null, show: (index: number) => void] {
  const [chosen, setChosen] = useState<number | null>(null);
  const [shown, setShown] = useState<ShownPart<Part> | null>(null);
  useEffect(() => {
    if (!parts) return;
    let wanted = true;
    const index = chosen ?? keptIndex(tab.id, parts);
    parts.load(index).then(
      (part) => {
        if (!wanted) return;
        // The first sheet is shown unasked, and may get another position.
        places.of(tab.id).name ??= parts.names?.[index];
        setShown({ index, part });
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
  }, [tab.id, parts, chosen]);
  const show = (index: number) => {
    Object.assign(places.of(tab.id), { index, name: parts?.names?.[index] });
    setChosen(index);
  };
  return [shown, show];
}
