import '../app/launch/launch.css';
import { Suspense, useEffect, useState } from 'react';
import type { AuthStatus } from '../app/auth/AuthStore';
import { LAUNCH_BACKGROUND, LaunchLayer } from '../app/launch/LaunchLayer';
import { isDark, shellStageOf } from '../app/launch/launchStage';
import { SignInLayer } from '../app/launch/SignInLayer';
import { LaunchScenes } from '../app/launch/scenes';
import { useLaunch } from '../app/launch/useLaunch';

export interface LaunchGateProps {
  readonly status: AuthStatus;
  readonly userId: string | null;
}

/**
 * Leads from the start of the page to the signed-in window, and back to the sign-in when the user signs out.
 */
export function LaunchGate({ status, userId }: LaunchGateProps) {
  const [launch, tell] = useLaunch(status, userId);
  const AppShell = useAppShell();
  return (
    <>
      {launch.stage !== 'auth' && AppShell && <AppShell launchStage={shellStageOf(launch)} />}
      {isDark(launch) && <LaunchLayer className="z-90" style={{ background: LAUNCH_BACKGROUND }} />}
      {launch.stage !== 'auth' && launch.stage !== 'app' && (
        <Suspense>
          <LaunchScenes launch={launch} tell={tell} />
        </Suspense>
      )}
      {/* Above the film, which already plays while the form slides up. */}
      {(launch.stage === 'auth' || launch.stage === 'leaving') && <SignInLayer launch={launch} />}
    </>
  );
}

type Shell = typeof import('./AppShell').AppShell;

/**
 * Returns the component with everything that a signed-in user sees, or null until it has loaded. The first
 * screen doesn't wait for it, and it loads while the user signs in.
 */
function useAppShell(): Shell | null {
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
