import { useEffect, useState } from 'react';

/** Whether something has been going on for at least this time without a break. */
export function useHasLasted(isGoingOn: boolean, ms: number): boolean {
  const [hasLasted, setHasLasted] = useState(false);
  useEffect(() => {
    if (!isGoingOn) return;
    const timer = setTimeout(() => setHasLasted(true), ms);
    return () => {
      clearTimeout(timer);
      setHasLasted(false);
    };
  }, [isGoingOn, ms]);
  return hasLasted;
}
