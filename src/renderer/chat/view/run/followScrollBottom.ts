import type { Stop } from '../../../../shared/lifecycle';

/**
 * Keeps a scroller at its end while its content grows, whatever grows it: streamed text, a row that unfolds,
 * a picture that arrives. `follows` is asked each time.
 */
export function followScrollBottom(scroller: Element, content: Element, follows: () => boolean): Stop {
  const sizes = new ResizeObserver(() => {
    // A hidden pane has no size, and keeps its place.
    if (scroller.clientHeight > 0 && follows()) scroller.scrollTop = scroller.scrollHeight;
  });
  sizes.observe(content);
  // A message box that grows takes its room from the scroller.
  sizes.observe(scroller);
  return () => sizes.disconnect();
}
