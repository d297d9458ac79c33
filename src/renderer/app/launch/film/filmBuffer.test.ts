import { beforeEach, expect, test, vi } from 'vitest';
import { bufferIntroFilm, FilmBuffer, releaseIntroFilm, takeIntroFilmVideo } from './filmBuffer';

class FakeVideo extends EventTarget {
  duration = Number.NaN;
  readyState = 0;
  loadedTo = 0;
  src = '';
  readonly buffered = { length: 1, end: () => this.loadedTo };
  pause() {}
  load() {}
  removeAttribute() {
    this.src = '';
  }
}

let video: FakeVideo;
let reducedMotion: boolean;

beforeEach(() => {
  vi.useFakeTimers();
  video = new FakeVideo();
  reducedMotion = false;
  vi.stubGlobal('document', { baseURI: 'http://dolva.localhost/page/p1/', createElement: () => video });
  vi.stubGlobal('matchMedia', () => ({ matches: reducedMotion }));
  vi.stubGlobal('HTMLMediaElement', { HAVE_FUTURE_DATA: 3, HAVE_ENOUGH_DATA: 4 });
  return () => {
    releaseIntroFilm();
    vi.useRealTimers();
  };
});

const stateAfter = async (ms: number) => {
  await vi.advanceTimersByTimeAsync(ms);
  return FilmBuffer.getState().state;
};

test('the preloaded video element is reused until it is released', () => {
  bufferIntroFilm();
  expect(video.src).toBe('http://dolva.localhost/page/p1/media/dolva-intro.mp4');
  expect(takeIntroFilmVideo()).toBe(video);
  releaseIntroFilm();
  expect([video.src, FilmBuffer.getState().state]).toEqual(['', 'idle']);
});

test.each([
  ['the whole film is loaded', { duration: 38.5, readyState: 4, loadedTo: 38.3 }, 200, 'ready'],
  ['the browser stops buffering', { duration: 38.5, readyState: 4, loadedTo: 9 }, 1800, 'ready'],
  ['loading takes too long, but playback can start', { readyState: 3 }, 20_200, 'ready'],
  ['loading takes too long', { readyState: 2 }, 20_200, 'failed'],
])('the sign-in continues when %s', async (_name, change, ms, expected) => {
  bufferIntroFilm();
  Object.assign(video, change);
  expect(await stateAfter(100)).toBe('loading');
  expect(await stateAfter(ms)).toBe(expected);
});

test('the sign-in doesn’t wait for a film that is broken or disabled', async () => {
  reducedMotion = true;
  bufferIntroFilm();
  expect(FilmBuffer.getState().state).toBe('idle');
  reducedMotion = false;
  bufferIntroFilm();
  video.dispatchEvent(new Event('error'));
  expect(FilmBuffer.getState().state).toBe('failed');
});
