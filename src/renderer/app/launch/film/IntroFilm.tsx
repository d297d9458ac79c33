import { useEffect, useEffectEvent, useRef, useState } from 'react';
import { cn } from '../../../kit/cn';
import { LAUNCH_BACKGROUND, LaunchLayer } from '../LaunchLayer';
import { type FilmEnd, FilmPlayer } from './FilmPlayer';
import { releaseIntroFilm, takeIntroFilmVideo } from './filmBuffer';

export interface IntroFilmProps {
  /** Whether to play the film. Until then, it is hidden and continues to load. */
  readonly start: boolean;
  /** Called at most once. */
  onFinish(reason: FilmEnd): void;
}

export function IntroFilm({ start, onFinish }: IntroFilmProps) {
  const screen = useRef<HTMLDivElement>(null);
  const player = useRef<FilmPlayer>(null);
  const [look, setLook] = useState<'dark' | 'playing' | 'leaving'>('dark');
  const finish = useEffectEvent(onFinish);

  useEffect(() => {
    const video = takeIntroFilmVideo();
    video.ariaLabel = 'A journey through architecture, with music, ending with the Dolva logo';
    video.disablePictureInPicture = true;
    video.className = 'size-full object-contain';
    screen.current?.append(video);
    const playing = new FilmPlayer(video, {
      onPlaying: () => setLook('playing'),
      onLeaving: () => setLook('leaving'),
      onFinish: (reason) => finish(reason),
    });
    player.current = playing;
    return () => {
      playing.end();
      video.remove();
      releaseIntroFilm();
    };
  }, []);

  useEffect(() => {
    if (!start) return;
    player.current?.start();
    const onKeyDown = (event: KeyboardEvent) => {
      // A dialog above the film has already handled the key.
      if (event.key !== 'Escape' || event.defaultPrevented) return;
      event.preventDefault();
      player.current?.finish('skipped');
    };
    window.addEventListener('keydown', onKeyDown);
    return () => window.removeEventListener('keydown', onKeyDown);
  }, [start]);

  return (
    <LaunchLayer className={cn('dark z-90', !start && 'invisible')} style={{ background: LAUNCH_BACKGROUND }}>
      <div
        ref={screen}
        className={cn(
          'size-full opacity-0 transition-opacity',
          look === 'playing' && 'opacity-100 duration-640 ease-out',
          look === 'leaving' && 'duration-340',
        )}
      />
      {start && (
        <button
          type="button"
          className={cn(
            'absolute right-7 bottom-6 rounded-md px-3 py-1.5 text-ink-2 transition hover:bg-hover hover:text-ink',
            'animate-[come-in_480ms_ease-out_backwards]',
            look === 'leaving' && 'opacity-0 duration-200',
          )}
          onClick={() => player.current?.finish('skipped')}
        >
          Skip intro
        </button>
      )}
    </LaunchLayer>
  );
}
