import { useState } from 'react';
import type { AuthStatus } from '../auth/AuthStore';
import { CodeStep } from '../auth/screens/CodeStep';
import { EmailStep } from '../auth/screens/EmailStep';
import { ProfileStep } from '../auth/screens/ProfileStep';
import { SignInFrame } from '../auth/screens/SignInFrame';
import { AppShell } from '../shell/AppShell';
import { LaunchSplash } from './LaunchSplash';
import { LAUNCH_START, launchAfter, type SignInScreen } from './launchStage';

export interface LaunchGateProps {
  readonly status: AuthStatus;
  readonly userId: string | null;
}

/** Leads from the sign-in to the signed-in window, and back when the user signs out. */
export function LaunchGate({ status, userId }: LaunchGateProps) {
  const [before, setLaunch] = useState(LAUNCH_START);
  const launch = launchAfter(before, status, userId);
  if (launch !== before) setLaunch(launch);

  if (launch.stage === 'app') return <AppShell />;
  // The sign-in is dark in either theme.
  return (
    <div className="dark h-full">{launch.screen ? <SignIn screen={launch.screen} /> : <LaunchSplash />}</div>
  );
}

function SignIn({ screen }: { readonly screen: SignInScreen }) {
  return (
    <SignInFrame settings={screen === 'profile'}>
      {screen === 'login' && <EmailStep />}
      {screen === 'verify' && <CodeStep />}
      {screen === 'profile' && <ProfileStep />}
    </SignInFrame>
  );
}
