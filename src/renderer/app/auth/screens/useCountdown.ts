import { useEffect, useState } from 'react';

/** Counts down whole seconds to 0. Reads the clock, because timers of hidden windows run late. */
export function useCountdown(seconds: number): { readonly left: number; restart(): void } {
  const [end, setEnd] = useState(() => Date.now() + seconds * 1000);
  const [now, setNow] = useState(() => Date.now());
  const left = Math.min(seconds, Math.max(0, Math.ceil((end - now) / 1000)));

  const running = left > 0;
  useEffect(() => {
    if (!running) return;
    const timer = setInterval(() => setNow(Date.now()), 250);
    return () => clearInterval(timer);
  }, [running]);

  return {
    left,
    restart() {
      setNow(Date.now());
      setEnd(Date.now() + seconds * 1000);
    },
  };
}
