/**
 * Begins a selection at the first text in view on Shift with an arrow key to the right or down. The browser only
 * extends a selection that contains text already.
 */
export function selectFromKeyboard(event: KeyboardEvent, view: HTMLElement): void {
  const { key, shiftKey, ctrlKey, metaKey, altKey } = event;
  const isStep = shiftKey && !ctrlKey && !metaKey && !altKey && /^Arrow(Right|Down)$/.test(key);
  const selection = getSelection();
  if (!isStep || event.target !== view || !selection) return;
  if (!selection.isCollapsed && view.contains(selection.anchorNode)) return;
  const start = firstTextInView(view);
  if (!start) return;
  event.preventDefault();
  selection.collapse(...start);
  selection.modify('extend', 'forward', key === 'ArrowDown' ? 'line' : 'character');
}

function firstTextInView(view: HTMLElement): readonly [text: Text, offset: number] | null {
  const { top, bottom } = view.getBoundingClientRect();
  const range = document.createRange();
  const isAbove = (text: Text, offset: number) => {
    range.setStart(text, offset);
    range.setEnd(text, offset + 1);
    return range.getBoundingClientRect().top < top;
  };
  const walker = document.createTreeWalker(view, NodeFilter.SHOW_ELEMENT | NodeFilter.SHOW_TEXT, (node) => {
    if (node instanceof Text) return node.data.trim() ? NodeFilter.FILTER_ACCEPT : NodeFilter.FILTER_SKIP;
    const box = (node as Element).getBoundingClientRect();
    // Skips whole pages of long documents.
    return box.height > 0 && box.bottom <= top ? NodeFilter.FILTER_REJECT : NodeFilter.FILTER_SKIP;
  });
  while (walker.nextNode()) {
    const text = walker.currentNode as Text;
    range.selectNodeContents(text);
    const box = range.getBoundingClientRect();
    const isSelectable = text.parentElement && getComputedStyle(text.parentElement).userSelect !== 'none';
    if (!isSelectable || box.height === 0 || box.bottom <= top || box.top >= bottom) continue;
    // A single text can be as long as the document.
    let first = 0;
    let end = text.length - 1;
    while (first < end) {
      const middle = (first + end) >> 1;
      if (isAbove(text, middle)) first = middle + 1;
      else end = middle;
    }
    return [text, first];
  }
  return null;
}
