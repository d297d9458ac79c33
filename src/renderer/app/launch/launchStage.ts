import type { AuthStatus } from '../auth/AuthStore';

export type SignInScreen = 'login' | 'verify' | 'profile';

/** Where the window stands between the sign-in and the workbench. */
export interface Launch {
  readonly stage: 'auth' | 'app';
  /** Null while there is nothing to fill in. */
  readonly screen: SignInScreen | null;
}

export function authScreenFor(status: AuthStatus): SignInScreen | null {
  switch (status) {
    case 'verify':
      return 'verify';
    case 'needs_profile':
      return 'profile';
    case 'loading':
    case 'signed_in':
      return null;
    default:
      return 'login';
  }
}

export const LAUNCH_START: Launch = { stage: 'auth', screen: null };

/** The same record when nothing changes, so that it can be asked at every drawing. */
export function launchAfter(launch: Launch, status: AuthStatus, userId: string | null): Launch {
  if (status === 'signed_in' && userId !== null) {
    return launch.stage === 'auth' ? { ...launch, stage: 'app' } : launch;
  }
  const screen = authScreenFor(status);
  return launch.stage === 'auth' && launch.screen === screen ? launch : { stage: 'auth', screen };
}
