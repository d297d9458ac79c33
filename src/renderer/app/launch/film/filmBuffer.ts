import { useStore } from 'zustand';
import { createStore } from 'zustand/vanilla';
import type { Stop } from '../../../../shared/lifecycle';
import { prefersReducedMotion } from '../../../kit/useMediaQuery';

export type IntroFilmBufferState = 'idle' | 'loading' | 'ready' | 'failed';

const CHECK_EVERY_MS = 150;
/**
 * Time in ms without progress after which loading counts as finished. The browser stops buffering when it has
 * enough data.
 */
const STALLED_MS = 1500;
const TIMEOUT_MS = 20_000;
const END_TOLERANCE_S = 0.3;

export const FilmBuffer = createStore<{ readonly state: IntroFilmBufferState }>(() => ({ state: 'idle' }));

let video: HTMLVideoElement | null = null;
let stopWatching: Stop | null = null;

/** Preloads the film, so that it starts without delay after the first sign-in. */
export function bufferIntroFilm(): void {
  if (!video && !prefersReducedMotion()) video = loadFilm();
}

/** Returns the preloaded video element. */
export function takeIntroFilmVideo(): HTMLVideoElement {
  video ??= loadFilm();
  return video;
}

export function releaseIntroFilm(): void {
  stopWatching?.();
  stopWatching = null;
  if (video) {
    video.pause();
    video.removeAttribute('src');
    // Calling `load` without a source releases the buffered data.
    video.load();
  }
  video = null;
  FilmBuffer.setState({ state: 'idle' });
}

/** Returns false while the film is loading. The sign-in button is disabled until then. */
export function useIntroFilmReady(): boolean {
  return useStore(FilmBuffer, ({ state }) => state !== 'loading');
}

function loadFilm(): HTMLVideoElement {
  const element = document.createElement('video');
  element.preload = 'auto';
  element.playsInline = true;
  FilmBuffer.setState({ state: 'loading' });
  stopWatching = watchLoading(element, (state) => FilmBuffer.setState({ state }));
  element.src = new URL('media/dolva-intro.mp4', document.baseURI).href;
  return element;
}

function watchLoading(element: HTMLVideoElement, settle: (state: 'ready' | 'failed') => void): Stop {
  const watching = new AbortController();
  const { signal } = watching;
  const begun = Date.now();
  let loadedTo = 0;
  let grewAt = begun;

  const end = (state: 'ready' | 'failed') => {
    watching.abort();
    settle(state);
  };
  const check = () => {
    const { buffered, duration, readyState } = element;
    const now = Date.now();
    const reaches = buffered.length > 0 ? buffered.end(buffered.length - 1) : 0;
    if (reaches > loadedTo) {
      loadedTo = reaches;
      grewAt = now;
    }
    const whole = Number.isFinite(duration) && loadedTo >= duration - END_TOLERANCE_S;
    const enough = readyState >= HTMLMediaElement.HAVE_ENOUGH_DATA;
    if (enough && (whole || now - grewAt >= STALLED_MS)) end('ready');
    else if (now - begun >= TIMEOUT_MS) {
      end(readyState >= HTMLMediaElement.HAVE_FUTURE_DATA ? 'ready' : 'failed');
    }
  };

  for (const type of ['loadedmetadata', 'loadeddata', 'progress', 'canplaythrough']) {
    element.addEventListener(type, check, { signal });
  }
  element.addEventListener('error', () => end('failed'), { signal });
  const timer = setInterval(check, CHECK_EVERY_MS);
  signal.addEventListener('abort', () => clearInterval(timer));
  return () => watching.abort();
}
