import { useEffect, useReducer, useRef } from 'react';
import { AnswerText } from '../markdown/AnswerText';
import './thread.css';

/**
 * Length of the last paragraph or table, in characters, from which streamed text is drawn at intervals
 * instead of every frame.
 */
const LONG_CHARS = 3_000;
const REST_MS = 150;

/** Shows an answer while it is streamed. */
export function StreamedAnswer({ text }: { readonly text: string }) {
  return <AnswerText content={useThrottledText(text)} className="streamed-answer" />;
}

/**
 * Returns the text to draw, which lags behind if its last paragraph is long. Only the last paragraph of a
 * growing text is parsed again, but a table counts as one, however long it gets.
 */
function useThrottledText(text: string): string {
  const shown = useRef({ text, at: 0 });
  const [, drawAgain] = useReducer((count: number) => count + 1, 0);
  const now = performance.now();
  const isLong = text.length - text.lastIndexOf('\n\n') > LONG_CHARS;
  if (!isLong || now - shown.current.at >= REST_MS) shown.current = { text, at: now };
  const isBehind = shown.current.text !== text;
  useEffect(() => {
    if (!isBehind) return;
    const timer = setTimeout(drawAgain, REST_MS);
    return () => clearTimeout(timer);
  }, [isBehind]);
  return shown.current.text;
}
