import { useEffect, useReducer, useRef } from 'react';

/** Duration of a drawing in ms after which streamed text is drawn at intervals instead of every frame. */
const SLOW_MS = 40;
/** Minimum ratio of such an interval to the duration of the drawing, so that the user can type meanwhile. */
const REST_RATIO = 5;

/**
 * Returns the text to draw, which lags behind while it is streamed and takes long to draw. Only the last
 * block of a growing text is parsed again, but a long table or long code is one block.
 */
export function useThrottledText(text: string, isStreamed: boolean): string {
  const latest = useRef({ text, at: 0, restMs: 0 });
  const [, drawAgain] = useReducer((count: number) => count + 1, 0);
  const now = performance.now();
  if (!isStreamed || now - latest.current.at >= latest.current.restMs) {
    latest.current = { text, at: now, restMs: 0 };
  }
  const drawn = latest.current;
  useEffect(() => {
    const duration = performance.now() - drawn.at;
    if (duration > SLOW_MS) drawn.restMs = duration * REST_RATIO;
  }, [drawn]);
  const isBehind = drawn.text !== text;
  useEffect(() => {
    if (!isBehind) return;
    const timer = setTimeout(drawAgain, drawn.restMs);
    return () => clearTimeout(timer);
  }, [isBehind, drawn]);
  return drawn.text;
}
