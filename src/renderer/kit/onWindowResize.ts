import type { Stop } from '../../shared/lifecycle';

/** For `useSyncExternalStore`, with what the window tells of its size. */
export function onWindowResize(changed: () => void): Stop {
  window.addEventListener('resize', changed);
  return () => window.removeEventListener('resize', changed);
}
