import { type RefObject, useEffect, useRef } from 'react';
import type { PickedFile } from '../../../../shared/records/files';
import { TREE_FILE_DROP } from '../attachments/treeFileDrop';

/** Handles the files that the pane around the message box passes on to it. */
export function useTreeFileDrop(take: (file: PickedFile) => void): RefObject<HTMLDivElement | null> {
  const root = useRef<HTMLDivElement>(null);
  const latest = useRef(take);
  latest.current = take;
  useEffect(() => {
    const element = root.current;
    // Only `sendTreeFileDrop` creates this event.
    const dropped = (event: Event) => latest.current((event as CustomEvent<PickedFile>).detail);
    element?.addEventListener(TREE_FILE_DROP, dropped);
    return () => element?.removeEventListener(TREE_FILE_DROP, dropped);
  }, []);
  return root;
}
