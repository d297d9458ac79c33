import { useCallback, useSyncExternalStore } from 'react';

function useMediaQuery(query: string): boolean {
  const follow = useCallback(
    (changed: () => void) => {
      const list = window.matchMedia(query);
      list.addEventListener('change', changed);
      return () => list.removeEventListener('change', changed);
    },
    [query],
  );
  return useSyncExternalStore(follow, () => window.matchMedia(query).matches);
}

const REDUCED_MOTION = '(prefers-reduced-motion: reduce)';

export const usePrefersDark = () => useMediaQuery('(prefers-color-scheme: dark)');
export const useReducedMotion = () => useMediaQuery(REDUCED_MOTION);
export const prefersReducedMotion = () => matchMedia(REDUCED_MOTION).matches;
