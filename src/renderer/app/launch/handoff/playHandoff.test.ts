import { beforeEach, expect, test, vi } from 'vitest';
import { type HandoffPieces, playHandoff } from './playHandoff';

beforeEach(() => {
  vi.useFakeTimers();
  vi.stubGlobal('document', { querySelector: () => null });
  vi.stubGlobal('innerWidth', 1360);
  vi.stubGlobal('innerHeight', 860);
  return () => vi.useRealTimers();
});

/** Starts a handoff with the given `animate` function. Returns its events, each with its time in ms. */
function handoff(animate: () => void, options: { fromFilm: boolean; reducedMotion: boolean }) {
  const piece = { animate } as unknown as HTMLElement & SVGElement;
  const pieces: HandoffPieces = { layer: piece, backdrop: piece, word: piece, mark: piece, filmMark: piece };
  const begun = Date.now();
  const log: string[] = [];
  const tell = (word: string) => () => log.push(`${word} ${Date.now() - begun}`);
  const playing = new AbortController();
  const events = { onCovered: tell('covered'), onLanded: tell('landed'), onDone: tell('done') };
  void playHandoff(pieces, options, events, playing.signal);
  return { log, playing };
}

test.each([
  ['from the film', { fromFilm: true, reducedMotion: false }, ['covered 312', 'landed 1944', 'done 3144']],
  [
    'without the film',
    { fromFilm: false, reducedMotion: false },
    ['covered 576', 'landed 2208', 'done 3408'],
  ],
  ['with reduced motion', { fromFilm: false, reducedMotion: true }, ['covered 0', 'landed 960', 'done 2160']],
])('the handoff also ends in a hidden window, %s', async (_name, options, expected) => {
  const { log } = handoff(() => {}, options);
  await vi.advanceTimersByTimeAsync(10_000);
  expect(log).toEqual(expected);
});

test('a failed animation ends the handoff, and an aborted one sends no more events', async () => {
  vi.spyOn(console, 'error').mockImplementation(() => {});
  const failing = handoff(
    () => {
      throw new Error('no animations');
    },
    { fromFilm: true, reducedMotion: false },
  );
  const { log, playing } = handoff(() => {}, { fromFilm: true, reducedMotion: false });
  await vi.advanceTimersByTimeAsync(1000);
  playing.abort();
  await vi.advanceTimersByTimeAsync(10_000);
  expect(failing.log).toEqual(['done 0']);
  expect(log).toEqual(['covered 312']);
});
