import { type RefObject, useEffect } from 'react';

/** Lets Control or Command with A select a document alone, where the browser would take the whole page. */
export function useSelectAll(ref: RefObject<HTMLElement | null>): void {
  useEffect(() => {
    const box = ref.current;
    if (!box) return;
    // After a click only what can be focused hears the keyboard.
    box.tabIndex = 0;
    const onKeyDown = (event: KeyboardEvent) => {
      if (!(event.ctrlKey || event.metaKey) || event.key.toLowerCase() !== 'a') return;
      event.preventDefault();
      document.getSelection()?.selectAllChildren(box);
    };
    box.addEventListener('keydown', onKeyDown);
    return () => box.removeEventListener('keydown', onKeyDown);
  }, [ref]);
}
