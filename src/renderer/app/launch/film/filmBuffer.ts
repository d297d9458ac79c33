import { useStore } from 'zustand';
import { createStore } from 'zustand/vanilla';
import type { Stop } from '../../../../shared/lifecycle';
import { prefersReducedMotion } from '../../../kit/useMediaQuery';

export type IntroFilmBufferState = 'idle' | 'loading' | 'ready' | 'failed';

const CHECK_EVERY_MS = 150;
/** The browser stops loading ahead by itself when it has enough. */
const NO_MORE_COMES_MS = 1500;
const PATIENCE_MS = 20_000;
const END_TOLERANCE_S = 0.3;

export const FilmBuffer = createStore<{ readonly state: IntroFilmBufferState }>(() => ({ state: 'idle' }));

let video: HTMLVideoElement | null = null;
let stopWatching: Stop | null = null;

/** Loads the film ahead, so that it plays at once after the first sign-in. */
export function bufferIntroFilm(): void {
  if (!video && !prefersReducedMotion()) video = loadFilm();
}

/** The element that has been loading is the one that plays. */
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
    // Without a source this lets go of what was loaded.
    video.load();
  }
  video = null;
  FilmBuffer.setState({ state: 'idle' });
}

/** False while the film loads; the sign-in waits for it. */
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
    if (enough && (whole || now - grewAt >= NO_MORE_COMES_MS)) end('ready');
    else if (now - begun >= PATIENCE_MS) {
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
