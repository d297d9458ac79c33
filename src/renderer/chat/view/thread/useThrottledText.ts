import { useEffect, useReducer, useRef } from 'react';

/**
 * Length of the last paragraph or table, in characters, from which streamed text is drawn at intervals
 * instead of every frame.
 */
const LONG_CHARS = 3_000;
const MIN_REST_MS = 150;
/** Minimum ratio of the pause after a drawing to its duration, so that the user can type meanwhile. */
const REST_RATIO = 4;

/**
 * Returns the text to draw, which lags behind while it is streamed and its last paragraph is long. Only the
 * last paragraph of a growing text is parsed again, but a table counts as one, however long it gets.
 */
export function useThrottledText(text: string, isStreamed: boolean): string {
  const latest = useRef({ text, at: 0, restMs: 0 });
  const [, drawAgain] = useReducer((count: number) => count + 1, 0);
  const now = performance.now();
  const isLong = isStreamed && text.length - text.lastIndexOf('\n\n') > LONG_CHARS;
  if (!isLong || now - latest.current.at >= latest.current.restMs) {
    latest.current = { text, at: now, restMs: MIN_REST_MS };
  }
  const drawn = latest.current;
  useEffect(() => {
    drawn.restMs = Math.max(MIN_REST_MS, (performance.now() - drawn.at) * REST_RATIO);
  }, [drawn]);
  const isBehind = drawn.text !== text;
  useEffect(() => {
    if (!isBehind) return;
    const timer = setTimeout(drawAgain, drawn.restMs);
    return () => clearTimeout(timer);
  }, [isBehind, drawn]);
  return drawn.text;
}
