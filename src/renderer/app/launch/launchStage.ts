import type { AuthStatus } from '../auth/AuthStore';
import type { FilmEnd } from './film/FilmPlayer';

export type SignInScreen = 'login' | 'verify' | 'profile';

/** Where the window stands between the sign-in and the workbench. */
export type Launch =
  | {
      readonly stage: 'auth';
      /** Null while there is nothing to fill in. */
      readonly screen: SignInScreen | null;
    }
  | {
      /** The sign-in goes away: pushed up, or darkened by a veil where there was nothing to fill in. */
      readonly stage: 'leaving';
      readonly screen: SignInScreen | null;
      readonly by: 'slide' | 'veil';
      readonly reducedMotion: boolean;
    }
  | { readonly stage: 'film' }
  | {
      /** The logo flies to its place on the start page. */
      readonly stage: 'handoff';
      /** The film's last picture is still there, and the logo flies out of it. */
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
      /** Whether this window offers the film, and whether it is known already that it can't be played. */
      readonly film: 'offered' | 'broken' | 'off';
      readonly reducedMotion: boolean;
    }
  | { readonly kind: 'left' }
  | { readonly kind: 'film-finished'; readonly reason: FilmEnd }
  | { readonly kind: 'covered' | 'landed' | 'done' };

export const LAUNCH_START: Launch = { stage: 'auth', screen: null };
const APP: Launch = { stage: 'app' };

/** An event that comes too late for its stage changes nothing. */
export function launchAfter(launch: Launch, event: LaunchEvent): Launch {
  switch (event.kind) {
    case 'sign-in':
      return afterSignIn(launch, event);
    case 'left':
      if (launch.stage !== 'leaving') return launch;
      return launch.reducedMotion ? handoff(false, true) : { stage: 'film' };
    case 'film-finished':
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
  // Whoever is signed in at the start and has no film to see wants to get to work.
  if (film === 'off' || (film === 'broken' && launch.screen === null)) return APP;
  const hasForm = launch.screen === 'verify' || launch.screen === 'profile';
  return {
    stage: 'leaving',
    screen: launch.screen,
    by: hasForm && !reducedMotion ? 'slide' : 'veil',
    reducedMotion,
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

/** The film is there ahead of its stage, to load out of sight, and until the hand-off has covered it. */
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

/** What lies behind the launch is dark until the hand-off brings its own backdrop. */
export function isDark(launch: Launch): boolean {
  const { stage } = launch;
  return stage === 'leaving' || stage === 'film' || (stage === 'handoff' && launch.reached === 'nothing');
}

/** How far the signed-in window has come into sight; undefined once it is free to be used. */
export type ShellLaunchStage = 'entering' | 'reveal';

export function shellStageOf(launch: Launch): ShellLaunchStage | undefined {
  if (launch.stage === 'app') return undefined;
  return launch.stage === 'handoff' && launch.reached === 'landed' ? 'reveal' : 'entering';
}
