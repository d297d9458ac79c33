/** Time in ms for which the view may keep moving after the user's last wheel event or key. */
const GLIDE_MS = 1000;
const SCROLL_KEYS: ReadonlySet<string> = new Set([
  'ArrowUp',
  'ArrowDown',
  'PageUp',
  'PageDown',
  'Home',
  'End',
  'Tab',
  ' ',
]);

/** Returns a function that tells whether the user may be scrolling an element. Watches until `signal` aborts. */
export function watchScrollInput(box: HTMLElement, signal: AbortSignal): () => boolean {
  let inputAt = Number.NEGATIVE_INFINITY;
  let isHeld = false;
  const note = () => {
    inputAt = performance.now();
  };
  const pressed = ({ key }: KeyboardEvent) => {
    if (SCROLL_KEYS.has(key)) note();
  };
  // The pointer moves the scrollbar, or selects text beyond the edge.
  const held = ({ target }: Event) => {
    isHeld = !(target instanceof Element && target.closest('button'));
  };
  const released = () => {
    if (isHeld) note();
    isHeld = false;
  };
  box.addEventListener('wheel', note, { passive: true, signal });
  box.addEventListener('keydown', pressed, { signal });
  box.addEventListener('pointerdown', held, { signal });
  window.addEventListener('pointerup', released, { signal });
  return () => isHeld || performance.now() - inputAt < GLIDE_MS;
}
