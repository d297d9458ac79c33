import type { Stop } from '../../../../shared/lifecycle';

/**
 * Keeps a scrolling element at its end while its content grows, whether by streamed text, an expanded row or
 * a loaded image. `follows` is called for each change of size.
 */
export function followScrollBottom(scroller: Element, content: Element, follows: () => boolean): Stop {
  const sizes = new ResizeObserver(() => {
    // A hidden pane has no size, and keeps its scroll position.
    if (scroller.clientHeight > 0 && follows()) scroller.scrollTop = scroller.scrollHeight;
  });
  sizes.observe(content);
  // A growing message box makes the scrolling element smaller.
  sizes.observe(scroller);
  return () => sizes.disconnect();
}
