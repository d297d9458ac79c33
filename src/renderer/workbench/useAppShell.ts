import { useEffect, useState } from 'react';

type Shell = typeof import('./AppShell').AppShell;

/**
 * All that a signed-in user sees; null until it is there. The first screen comes without it, and it is loaded
 * while somebody signs in.
 */
export function useAppShell(): Shell | null {
  const [shell, setShell] = useState<Shell | null>(null);
  useEffect(() => {
    import('./AppShell').then(
      ({ AppShell }) => setShell(() => AppShell),
      // Thrown while drawing, it reaches the boundary around the page.
      (error: unknown) =>
        setShell(() => {
          throw error;
        }),
    );
  }, []);
  return shell;
}
