import { useEffect, useState } from 'react';

type Shell = typeof import('./AppShell').AppShell;

/**
 * Returns the component with everything that a signed-in user sees, or null until it has loaded. The first
 * screen doesn't wait for it, and it loads while the user signs in.
 */
export function useAppShell(): Shell | null {
  const [shell, setShell] = useState<Shell | null>(null);
  useEffect(() => {
    import('./AppShell').then(
      ({ AppShell }) => setShell(() => AppShell),
      // An error thrown while rendering reaches the error boundary around the page.
      (error: unknown) =>
        setShell(() => {
          throw error;
        }),
    );
  }, []);
  return shell;
}
