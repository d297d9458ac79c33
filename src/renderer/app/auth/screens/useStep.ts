import { useLayoutEffect, useRef, useState } from 'react';
import type { FormAnswer } from '../AuthStore';

export interface Step {
  readonly busy: boolean;
  readonly error: string | null;
  setError(error: string | null): void;
  /**
   * Runs one action of the sign-in and answers whether it succeeded. The step stays busy after a success,
   * until the next screen takes its place or `rest` is called.
   */
  run(action: () => Promise<FormAnswer>): Promise<boolean>;
  rest(): void;
}

export function useStep(): Step {
  const [busy, setBusy] = useState(false);
  const [error, setError] = useState<string | null>(null);
  const left = useRef<Element | null>(null);

  // Runs before the error is painted, so that no key of a quick user is lost.
  useLayoutEffect(() => {
    // Disabling a field takes its focus away, and the user wants to go on typing there.
    if (!busy && left.current instanceof HTMLElement) left.current.focus();
  }, [busy]);

  return {
    busy,
    error,
    setError,
    rest: () => setBusy(false),
    async run(action) {
      left.current = document.activeElement;
      setBusy(true);
      setError(null);
      const answer = await action().catch(() => ({ error: 'An error occurred. Please try again.' }));
      if (!answer.error) return true;
      setError(answer.error);
      setBusy(false);
      return false;
    },
  };
}
