import { cn } from '../../kit/cn';
import { DolvaMark } from '../../kit/logo/logo';
import { CodeStep } from '../auth/screens/CodeStep';
import { EmailStep } from '../auth/screens/EmailStep';
import { ProfileStep } from '../auth/screens/ProfileStep';
import { SignInFrame } from '../auth/screens/SignInFrame';
import { LAUNCH_BACKGROUND, LaunchLayer } from './LaunchLayer';
import type { Launch, SignInScreen } from './launchStage';

interface SignInLayerProps {
  readonly launch: Extract<Launch, { stage: 'auth' | 'leaving' }>;
}

/** Sign-in screen, including its exit animation. */
export function SignInLayer({ launch }: SignInLayerProps) {
  const { screen } = launch;
  const leaves = launch.stage === 'leaving' ? launch.by : null;
  return (
    <>
      <div
        inert={leaves !== null}
        data-leaving={leaves ?? undefined}
        // The sign-in forms always use the dark theme.
        className={cn('fixed inset-0 z-90', screen && 'dark')}
      >
        {screen ? <Form screen={screen} /> : <LaunchSplash />}
      </div>
      {leaves === 'veil' && (
        <LaunchLayer data-launch-veil className="z-95" style={{ background: LAUNCH_BACKGROUND }} />
      )}
    </>
  );
}

function Form({ screen }: { readonly screen: SignInScreen }) {
  return (
    <SignInFrame settings={screen === 'profile'}>
      {screen === 'login' && <EmailStep />}
      {screen === 'verify' && <CodeStep />}
      {screen === 'profile' && <ProfileStep />}
    </SignInFrame>
  );
}

function LaunchSplash() {
  return (
    <div className="flex h-full items-center justify-center bg-canvas [app-region:drag]">
      <DolvaMark size={44} draw />
    </div>
  );
}
