import { type RefObject, useEffect } from 'react';
import { shortcutKey } from '../../../../shared/shortcutKey';

/** Makes Control+A or Command+A select only the document. The browser would select the whole page. */
export function useSelectAll(ref: RefObject<HTMLElement | null>): void {
  useEffect(() => {
    const box = ref.current;
    if (!box) return;
    const onKeyDown = (event: KeyboardEvent) => {
      if (!(event.ctrlKey || event.metaKey) || shortcutKey(event).toLowerCase() !== 'a') return;
      event.preventDefault();
      document.getSelection()?.selectAllChildren(box);
    };
    box.addEventListener('keydown', onKeyDown);
    return () => box.removeEventListener('keydown', onKeyDown);
  }, [ref]);
}
