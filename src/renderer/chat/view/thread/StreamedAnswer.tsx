import { useEffect, useReducer, useRef } from 'react';
import { AnswerText } from '../markdown/AnswerText';
import './thread.css';

/** A longer last paragraph or table is drawn less often than each frame. */
const LONG_CHARS = 3_000;
const REST_MS = 150;

/** The answer while it comes in. */
export function StreamedAnswer({ text }: { readonly text: string }) {
  return <AnswerText content={useCalmText(text)} className="streamed-answer" />;
}

/** Only the last piece of a growing text is parsed again, but a table is one piece however long it gets. */
function useCalmText(text: string): string {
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
