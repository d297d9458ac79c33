import { type RefObject, useEffect, useRef } from 'react';
import type { PickedFile } from '../../../../shared/records/files';

/** Event that asks the message box of a pane to insert a file of the project into its text. */
const TREE_FILE_DROP = 'dolva:tree-file-drop';

export function sendTreeFileDrop(pane: Element, file: PickedFile): void {
  pane.querySelector('[data-composer]')?.dispatchEvent(new CustomEvent(TREE_FILE_DROP, { detail: file }));
}

/** Handles the files that the pane around the message box passes on to it. */
export function useTreeFileDrop(take: (file: PickedFile) => void): RefObject<HTMLDivElement | null> {
  const root = useRef<HTMLDivElement>(null);
  const latest = useRef(take);
  latest.current = take;
  useEffect(() => {
    const element = root.current;
    // Only the function above creates this event.
    const dropped = (event: Event) => latest.current((event as CustomEvent<PickedFile>).detail);
    element?.addEventListener(TREE_FILE_DROP, dropped);
    return () => element?.removeEventListener(TREE_FILE_DROP, dropped);
  }, []);
  return root;
}
