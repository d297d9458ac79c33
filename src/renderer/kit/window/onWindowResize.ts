import type { Stop } from '../../../shared/lifecycle';

/** Subscribes to changes of the window's size, for `useSyncExternalStore`. */
export function onWindowResize(changed: () => void): Stop {
  window.addEventListener('resize', changed);
  return () => window.removeEventListener('resize', changed);
}
