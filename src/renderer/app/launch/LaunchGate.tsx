import './launch.css';
import { Suspense } from 'react';
import type { AuthStatus } from '../auth/AuthStore';
import { AppShell } from '../shell/AppShell';
import { LAUNCH_BACKGROUND, LaunchLayer } from './LaunchLayer';
import { isDark, shellStageOf } from './launchStage';
import { SignInLayer } from './SignInLayer';
import { LaunchScenes } from './scenes';
import { useLaunch } from './useLaunch';

export interface LaunchGateProps {
  readonly status: AuthStatus;
  readonly userId: string | null;
}

/** Leads from the page's start to the signed-in window, and back to the sign-in when the user signs out. */
export function LaunchGate({ status, userId }: LaunchGateProps) {
  const [launch, tell] = useLaunch(status, userId);
  return (
    <>
      {launch.stage !== 'auth' && <AppShell launchStage={shellStageOf(launch)} />}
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
