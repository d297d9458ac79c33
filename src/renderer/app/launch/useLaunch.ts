import { type Dispatch, useEffect, useLayoutEffect, useReducer } from 'react';
import { prefersReducedMotion } from '../../kit/useMediaQuery';
import type { AuthStatus } from '../auth/AuthStore';
import { FilmBuffer, releaseIntroFilm } from './film/filmBuffer';
import { introFilmEnabled, markOnboardingCompleted } from './film/introFilmSetting';
import { LAUNCH_START, type Launch, type LaunchEvent, launchAfter } from './launchStage';
import { loadScenes } from './scenes';

const LEAVE_MS = { slide: 1600, veil: 620 };

/** Returns the state of the launch, which follows the sign-in, and a function that reports other events. */
export function useLaunch(status: AuthStatus, userId: string | null): [Launch, Dispatch<LaunchEvent>] {
  const [launch, tell] = useReducer(launchAfter, LAUNCH_START);

  useLayoutEffect(() => {
    const broken = FilmBuffer.getState().state === 'failed';
    const film = introFilmEnabled() ? (broken ? 'broken' : 'offered') : 'off';
    tell({ kind: 'sign-in', status, userId, film, reducedMotion: prefersReducedMotion() });
    if (film !== 'off' && (status === 'verify' || status === 'needs_profile')) void loadScenes();
  }, [status, userId]);

  // Separate values, because the launch may change while the form slides up, which must not restart the timer.
  const { stage } = launch;
  const leavesBy = stage === 'leaving' ? launch.by : null;
  const skipsFilm = stage === 'leaving' && launch.reducedMotion;
  useEffect(() => {
    if (stage === 'app') releaseIntroFilm();
    if (!leavesBy) return;
    const timer = setTimeout(() => {
      if (skipsFilm) markOnboardingCompleted();
      tell({ kind: 'left' });
    }, LEAVE_MS[leavesBy]);
    return () => clearTimeout(timer);
  }, [stage, leavesBy, skipsFilm]);

  return [launch, tell];
}
