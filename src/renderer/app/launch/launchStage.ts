import type { AuthStatus } from '../auth/AuthStore';
import type { FilmEnd } from './film/FilmPlayer';

export type SignInScreen = 'login' | 'verify' | 'profile';

/** Stage of the window between the sign-in and the workbench. */
export type Launch =
  | {
      readonly stage: 'auth';
      /** Null while there is no form to show. */
      readonly screen: SignInScreen | null;
    }
  | {
      /** The sign-in screen disappears: it slides up, or a dark veil covers it if there was no form. */
      readonly stage: 'leaving';
      readonly screen: SignInScreen | null;
      readonly by: 'slide' | 'veil';
      readonly reducedMotion: boolean;
      /** Whether the film, which plays behind a sliding form, was skipped or couldn't be played. */
      readonly isFilmOver: boolean;
    }
  | { readonly stage: 'film' }
  | {
      /** The logo flies to its position on the start page. */
      readonly stage: 'handoff';
      /** Whether the film's last frame is still visible, so that the logo starts from there. */
      readonly fromFilm: boolean;
      readonly reducedMotion: boolean;
      readonly reached: 'nothing' | 'covered' | 'landed';
    }
  | { readonly stage: 'app' };

export type LaunchEvent =
  | {
      readonly kind: 'sign-in';
      readonly status: AuthStatus;
      readonly userId: string | null;
      /** Whether this window shows the film, and whether its playback has already failed. */
      readonly film: 'offered' | 'broken' | 'off';
      readonly reducedMotion: boolean;
    }
  | { readonly kind: 'left' }
  | { readonly kind: 'film-finished'; readonly reason: FilmEnd }
  | { readonly kind: 'covered' | 'landed' | 'done' };

export const LAUNCH_START: Launch = { stage: 'auth', screen: null };
const APP: Launch = { stage: 'app' };

/** Returns the launch state after an event. Ignores events that belong to an earlier stage. */
export function launchAfter(launch: Launch, event: LaunchEvent): Launch {
  switch (event.kind) {
    case 'sign-in':
      return afterSignIn(launch, event);
    case 'left':
      if (launch.stage !== 'leaving') return launch;
      return launch.reducedMotion || launch.isFilmOver
        ? handoff(false, launch.reducedMotion)
        : { stage: 'film' };
    case 'film-finished':
      if (launch.stage === 'leaving') return { ...launch, isFilmOver: true };
      return launch.stage === 'film' ? handoff(event.reason === 'ended', false) : launch;
    case 'covered':
    case 'landed':
      return launch.stage === 'handoff' ? { ...launch, reached: event.kind } : launch;
    case 'done':
      return launch.stage === 'handoff' ? APP : launch;
  }
}

function afterSignIn(launch: Launch, event: Extract<LaunchEvent, { kind: 'sign-in' }>): Launch {
  const { status, userId, film, reducedMotion } = event;
  if (status !== 'signed_in' || userId === null) return { stage: 'auth', screen: authScreenFor(status) };
  if (launch.stage !== 'auth') return launch;
  // A user with an existing session and without a film goes directly to the workbench.
  if (film === 'off' || (film === 'broken' && launch.screen === null)) return APP;
  const hasForm = launch.screen === 'verify' || launch.screen === 'profile';
  return {
    stage: 'leaving',
    screen: launch.screen,
    by: hasForm && !reducedMotion ? 'slide' : 'veil',
    reducedMotion,
    isFilmOver: false,
  };
}

function authScreenFor(status: AuthStatus): SignInScreen | null {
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

function handoff(fromFilm: boolean, reducedMotion: boolean): Launch {
  return { stage: 'handoff', fromFilm, reducedMotion, reached: 'nothing' };
}

/** Whether the film is mounted. It stays until the handoff covers it. */
export function holdsFilm(launch: Launch): boolean {
  switch (launch.stage) {
    case 'leaving':
      return !launch.reducedMotion;
    case 'film':
      return true;
    case 'handoff':
      return launch.fromFilm && launch.reached === 'nothing';
    default:
      return false;
  }
}

/** Whether the film plays. It already does behind a sliding form, but only loads under a veil. */
export function playsFilm(launch: Launch): boolean {
  return launch.stage !== 'leaving' || launch.by === 'slide';
}

/** Whether the background is dark. This ends when the handoff shows its own backdrop. */
export function isDark(launch: Launch): boolean {
  const { stage } = launch;
  return stage === 'leaving' || stage === 'film' || (stage === 'handoff' && launch.reached === 'nothing');
}

/** Progress of the transition to the workbench. Undefined once it is over. */
export type ShellLaunchStage = 'entering' | 'reveal';

export function shellStageOf(launch: Launch): ShellLaunchStage | undefined {
  if (launch.stage === 'app') return undefined;
  return launch.stage === 'handoff' && launch.reached === 'landed' ? 'reveal' : 'entering';
}
