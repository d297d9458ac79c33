import { useEffect, useEffectEvent, useRef, useState } from 'react';
import { DolvaMark } from '../../../kit/logo/logo';
import { LAUNCH_BACKGROUND, LaunchLayer } from '../LaunchLayer';
import { FILM_FRAME, FILM_WORD_BOX, filmMarkBox, fitFilmFrame, mapFilmRect } from './filmGeometry';
import { boxStyle, type HandoffEvents, type HandoffOptions, playHandoff } from './playHandoff';
import { Wordmark } from './Wordmark';

/** Background of the film's last frame. */
const FIELD = 'radial-gradient(88.6% 69.6% at -6.9% 48.5%, #1d1d1f, #09090c)';
const FILM_INK = '[--mark-bottom:#f7f7f9] [--mark-top:#f7f7f9]';

/** Recreates the film's last frame, from which the logo's mark flies to its position on the start page. */
export function LaunchHandoff({
  fromFilm,
  reducedMotion,
  onCovered,
  onLanded,
  onDone,
}: HandoffOptions & HandoffEvents) {
  const [fit] = useState(() => fitFilmFrame(innerWidth, innerHeight));
  const layer = useRef<HTMLDivElement>(null);
  const backdrop = useRef<HTMLDivElement>(null);
  const word = useRef<SVGSVGElement>(null);
  const mark = useRef<HTMLDivElement>(null);
  const filmMark = useRef<HTMLDivElement>(null);

  const play = useEffectEvent((signal: AbortSignal) => {
    if (!layer.current || !backdrop.current || !word.current || !mark.current || !filmMark.current) return;
    const pieces = {
      layer: layer.current,
      backdrop: backdrop.current,
      word: word.current,
      mark: mark.current,
      filmMark: filmMark.current,
    };
    void playHandoff(pieces, { fromFilm, reducedMotion }, { onCovered, onLanded, onDone }, signal);
  });
  useEffect(() => {
    const playing = new AbortController();
    play(playing.signal);
    return () => playing.abort();
  }, []);

  return (
    <LaunchLayer ref={layer} className="pointer-events-none z-94 opacity-0">
      <div ref={backdrop} className="absolute inset-0" style={{ background: LAUNCH_BACKGROUND }}>
        {fromFilm && (
          <div
            className="absolute"
            style={{ ...boxStyle(mapFilmRect(FILM_FRAME, fit)), background: FIELD }}
          />
        )}
      </div>
      <Wordmark
        ref={word}
        className="absolute fill-[#f7f7f9]"
        style={boxStyle(mapFilmRect(FILM_WORD_BOX, fit))}
      />
      <div ref={mark} className="absolute" style={boxStyle(mapFilmRect(filmMarkBox(), fit))}>
        <DolvaMark className="absolute size-full" />
        <div ref={filmMark} className={FILM_INK}>
          <DolvaMark className="absolute size-full" />
        </div>
      </div>
    </LaunchLayer>
  );
}
