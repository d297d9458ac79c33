import { useStore } from 'zustand';
import { createStore } from 'zustand/vanilla';

const REST_MS = 10_000;
const ACTIVITY_EVENTS = ['keydown', 'pointerdown', 'focusin', 'input'] as const;

const Rest = createStore<{ readonly isResting: boolean }>(() => ({ isResting: false }));

/**
 * Pauses the caret and decorative animations when the user has been idle for a while. Each of their frames
 * makes the browser draw again, which would keep an unused machine busy.
 */
export function pauseWhenIdle(): void {
  const { style } = document.documentElement;
  let timer: ReturnType<typeof setTimeout> | undefined;
  const wake = () => {
    clearTimeout(timer);
    style.removeProperty('caret-animation');
    Rest.setState({ isResting: false });
    timer = setTimeout(() => {
      style.setProperty('caret-animation', 'manual');
      Rest.setState({ isResting: true });
    }, REST_MS);
  };
  for (const type of ACTIVITY_EVENTS) window.addEventListener(type, wake, { capture: true, passive: true });
  wake();
}

export function useIsIdle(): boolean {
  return useStore(Rest, ({ isResting }) => isResting);
}
