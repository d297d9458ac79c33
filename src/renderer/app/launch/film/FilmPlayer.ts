import type { Stop } from '../../../../shared/lifecycle';
import { pause } from '../../backend/pause';
import { rampVolume } from './volume';

/** Reason why the film has finished. */
export type FilmEnd = 'ended' | 'skipped' | 'unavailable';

const FADE_OUT_MS = 360;
const FADE_IN_MS = 800;
const FADED_IN_S = 1.3;
const TIMEOUT_MS = 12_000;

export interface FilmEvents {
  /** Called when the first frame is visible. */
  onPlaying(): void;
  /** Called when the sound begins to fade out, so that the picture can fade as well. */
  onLeaving(): void;
  /** Called at most once. */
  onFinish(reason: FilmEnd): void;
}

/** Plays the film once. Ends it on any playback problem, so that the user doesn't have to wait. */
export class FilmPlayer {
  readonly #life = new AbortController();
  #stage: 'waiting' | 'running' | 'over' = 'waiting';
  #failed = false;
  #stopRamp: Stop = () => {};

  constructor(
    private readonly video: HTMLVideoElement,
    private readonly events: FilmEvents,
  ) {
    const { signal } = this.#life;
    video.muted = false;
    video.volume = 0;
    video.addEventListener('playing', () => this.#playing(), { signal, once: true });
    video.addEventListener('timeupdate', () => this.#moved(), { signal });
    video.addEventListener('pause', () => this.#paused(), { signal });
    video.addEventListener('ended', () => this.finish('ended'), { signal });
    video.addEventListener('error', () => this.finish('unavailable'), { signal });
    this.#failed = video.error !== null;
  }

  start(): void {
    if (this.#stage !== 'waiting') return;
    this.#stage = 'running';
    if (this.#failed) {
      this.finish('unavailable');
      return;
    }
    const { signal } = this.#life;
    document.addEventListener('visibilitychange', () => this.#followWindow(), { signal });
    this.#followWindow();
    void pause(TIMEOUT_MS, signal).then(() => {
      const { readyState, currentTime } = this.video;
      const stands = currentTime === 0 && !document.hidden;
      if (stands || readyState < HTMLMediaElement.HAVE_FUTURE_DATA) this.finish('unavailable');
    });
  }

  finish(reason: FilmEnd): void {
    if (this.#stage === 'waiting') this.#failed = true;
    if (this.#stage !== 'running') return;
    this.#stage = 'over';
    if (reason === 'ended') this.events.onFinish(reason);
    else void this.#fadeOut(reason);
  }

  /** Stops the film without calling `onFinish`. */
  end(): void {
    this.#stage = 'over';
    this.#life.abort();
    this.#stopRamp();
    this.video.pause();
  }

  /** Pauses the film while the window is hidden. */
  #followWindow(): void {
    if (this.#stage !== 'running') return;
    if (document.hidden) this.video.pause();
    else void this.#play();
  }

  async #play(): Promise<void> {
    try {
      await this.video.play();
    } catch (error) {
      const name = error instanceof Error ? error.name : '';
      // The window was hidden before the playback began.
      if (name === 'AbortError') return;
      if (name !== 'NotAllowedError' || this.video.muted) {
        this.finish('unavailable');
        return;
      }
      // Browsers refuse to play sound before the first user interaction.
      this.video.muted = true;
      await this.#play();
    }
  }

  #playing(): void {
    if (this.#stage !== 'running') return;
    this.events.onPlaying();
    this.#ramp(1, FADE_IN_MS);
  }

  /** Browsers start a silent film, but pause it when its volume is raised without a user interaction. */
  #paused(): void {
    const { paused, ended, muted } = this.video;
    if (this.#stage !== 'running' || document.hidden || !paused || ended) return;
    if (muted) this.finish('unavailable');
    else {
      this.video.muted = true;
      void this.#play();
    }
  }

  #moved(): void {
    if (this.#stage === 'running' && this.video.currentTime >= FADED_IN_S) this.video.volume = 1;
  }

  #ramp(target: number, ms: number): void {
    this.#stopRamp();
    this.#stopRamp = rampVolume(this.video, target, ms);
  }

  async #fadeOut(reason: FilmEnd): Promise<void> {
    const { signal } = this.#life;
    this.events.onLeaving();
    this.#ramp(0, FADE_OUT_MS);
    await pause(FADE_OUT_MS, signal);
    if (signal.aborted) return;
    this.video.pause();
    this.events.onFinish(reason);
  }
}
