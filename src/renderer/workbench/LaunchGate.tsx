import '../app/launch/launch.css';
import { Suspense } from 'react';
import type { AuthStatus } from '../app/auth/AuthStore';
import { LAUNCH_BACKGROUND, LaunchLayer } from '../app/launch/LaunchLayer';
import { isDark, shellStageOf } from '../app/launch/launchStage';
import { SignInLayer } from '../app/launch/SignInLayer';
import { LaunchScenes } from '../app/launch/scenes';
import { useLaunch } from '../app/launch/useLaunch';
import { useAppShell } from './useAppShell';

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
      {(launch.stage === 'auth' || launch.stage === 'leaving') && <SignInLayer launch={launch} />}
      {launch.stage !== 'auth' && launch.stage !== 'app' && (
        <Suspense>
          <LaunchScenes launch={launch} tell={tell} />
        </Suspense>
      )}
    </>
  );
}
