const REST_MS = 10_000;
const SIGNS_OF_LIFE = ['keydown', 'pointerdown', 'focusin', 'input'] as const;

/**
 * Lets the caret stand still when nobody has written for a while, as desktops do: each blink has the page drawn anew,
 * which would keep a machine awake that nobody uses.
 */
export function restCaret(): void {
  const { style } = document.documentElement;
  let timer: ReturnType<typeof setTimeout> | undefined;
  const wake = () => {
    clearTimeout(timer);
    style.removeProperty('caret-animation');
    timer = setTimeout(() => style.setProperty('caret-animation', 'manual'), REST_MS);
  };
  for (const type of SIGNS_OF_LIFE) window.addEventListener(type, wake, { capture: true, passive: true });
  wake();
}
