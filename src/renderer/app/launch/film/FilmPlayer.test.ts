import { beforeEach, expect, test, vi } from 'vitest';
import { FilmPlayer } from './FilmPlayer';

let page: EventTarget & { hidden: boolean };
let players: FilmPlayer[];

beforeEach(() => {
  vi.useFakeTimers();
  page = Object.assign(new EventTarget(), { hidden: false });
  vi.stubGlobal('document', page);
  vi.stubGlobal('HTMLMediaElement', { HAVE_FUTURE_DATA: 3 });
  players = [];
  return () => {
    for (const player of players) player.end();
    vi.useRealTimers();
  };
});

/** Video that plays immediately, except for the errors listed in `refusals`. */
class FakeVideo extends EventTarget {
  muted = false;
  volume = 1;
  currentTime = 0;
  readyState = 4;
  paused = true;
  error: unknown = null;
  refusals: string[] = [];

  async play(): Promise<void> {
    const name = this.refusals.shift();
    if (name) throw Object.assign(new Error(name), { name });
    this.paused = false;
    this.currentTime = 0.1;
    this.dispatchEvent(new Event('playing'));
  }

  pause(): void {
    this.paused = true;
    this.dispatchEvent(new Event('pause'));
  }
}

function film(change: Partial<FakeVideo> = {}) {
  const video = Object.assign(new FakeVideo(), change);
  const onFinish = vi.fn();
  const events = { onPlaying() {}, onLeaving() {}, onFinish };
  const player = new FilmPlayer(video as unknown as HTMLVideoElement, events);
  players.push(player);
  return { video, player, onFinish };
}
const hide = (hidden: boolean) => {
  page.hidden = hidden;
  page.dispatchEvent(new Event('visibilitychange'));
};

test('a skipped film fades out its sound and ends only once', async () => {
  const { video, player, onFinish } = film();
  player.start();
  await vi.advanceTimersByTimeAsync(900);
  expect(video.volume).toBe(1);
  player.finish('skipped');
  video.dispatchEvent(new Event('error'));
  await vi.advanceTimersByTimeAsync(300);
  expect(video.volume).toBeLessThan(0.3);
  expect(onFinish).not.toHaveBeenCalled();
  await vi.advanceTimersByTimeAsync(100);
  expect(onFinish.mock.calls).toEqual([['skipped']]);
  expect(video.paused).toBe(true);
});

test('the film plays muted if the browser forbids sound', async () => {
  const { video, player, onFinish } = film({ refusals: ['NotAllowedError'] });
  player.start();
  await vi.advanceTimersByTimeAsync(13_000);
  expect([video.muted, video.paused]).toEqual([true, false]);
  expect(onFinish).not.toHaveBeenCalled();
});

test('the film continues muted if the browser pauses it because of its sound', async () => {
  const { video, player, onFinish } = film();
  player.start();
  await vi.advanceTimersByTimeAsync(100);
  video.pause();
  await vi.advanceTimersByTimeAsync(13_000);
  expect([video.muted, video.paused]).toEqual([true, false]);
  expect(onFinish).not.toHaveBeenCalled();
});

test.each([
  ['a loading error', { error: {} }],
  ['an unknown format', { refusals: ['NotSupportedError'] }],
  ['a browser that forbids even muted playback', { refusals: ['NotAllowedError', 'NotAllowedError'] }],
  ['too little data', { readyState: 2 }],
  ['a playback that never starts', { play: () => new Promise<void>(() => {}) }],
])('%s ends the film as unavailable', async (_name, change) => {
  const { player, onFinish } = film(change);
  player.start();
  await vi.advanceTimersByTimeAsync(12_500);
  expect(onFinish.mock.calls).toEqual([['unavailable']]);
});

test('the film is paused while the window is hidden', async () => {
  page.hidden = true;
  const { video, player, onFinish } = film();
  player.start();
  await vi.advanceTimersByTimeAsync(13_000);
  expect(video.paused).toBe(true);
  hide(false);
  expect(video.paused).toBe(false);
  hide(true);
  expect(video.paused).toBe(true);
  expect(onFinish).not.toHaveBeenCalled();
});
