import { type RefObject, useEffect, useState } from 'react';

/** Time in ms for which an element must be in view without a break. */
const READING_MS = 700;

/** Returns whether an element has been in view for so long that the user could have read it. */
export function useWasSeen(target: RefObject<HTMLElement | null>): boolean {
  const [wasSeen, setWasSeen] = useState(false);
  useEffect(() => {
    if (wasSeen || !target.current) return;
    let timer: ReturnType<typeof setTimeout> | undefined;
    const observer = new IntersectionObserver((changes) => {
      clearTimeout(timer);
      if (changes.at(-1)?.isIntersecting) timer = setTimeout(() => setWasSeen(true), READING_MS);
    });
    observer.observe(target.current);
    return () => {
      clearTimeout(timer);
      observer.disconnect();
    };
  }, [target, wasSeen]);
  return wasSeen;
}
