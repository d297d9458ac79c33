import { useEffect, useState } from 'react';
import { useReducedMotion } from '../../../kit/useMediaQuery';

const CHARACTER_MS = 32;

/** Whether a title is the default that a chat has until its first exchange. */
export function isPlaceholderTitle(title: string): boolean {
  return /^(new chat|untitled( chat)?)(\s*[-#(]?\s*\d+\)?)?$/i.test(title.trim());
}

/** Shows a title, which appears letter by letter when it replaces the default one. */
export function TypedTitle({ text }: { readonly text: string }) {
  const still = useReducedMotion();
  const [typed, setTyped] = useState({ text, length: text.length });
  if (typed.text !== text) {
    setTyped({ text, length: isPlaceholderTitle(typed.text) && !still ? 0 : text.length });
  }
  const typing = typed.length < text.length;

  // biome-ignore lint/correctness/useExhaustiveDependencies: another text restarts the timer.
  useEffect(() => {
    if (!typing) return;
    const type = () => setTyped((now) => ({ ...now, length: now.length + 1 }));
    const timer = setInterval(type, CHARACTER_MS);
    return () => clearInterval(timer);
  }, [typing, text]);

  if (!typing) return text;
  return (
    <>
      {text.slice(0, typed.length)}
      <span aria-hidden="true" className="ml-px inline-block h-3.5 w-px animate-pulse bg-ink align-[-2px]" />
    </>
  );
}
