import { useLayoutEffect, useRef, useState } from 'react';
import type { FormResult } from '../AuthStore';

export interface Step {
  readonly busy: boolean;
  readonly error: string | null;
  setError(error: string | null): void;
  /**
   * Runs an action of the sign-in and returns whether it succeeded. After a success, the step stays busy
   * until the next screen replaces it or `rest` is called.
   */
  run(action: () => Promise<FormResult>): Promise<boolean>;
  rest(): void;
}

export function useStep(): Step {
  const [busy, setBusy] = useState(false);
  const [error, setError] = useState<string | null>(null);
  const focused = useRef<Element | null>(null);

  // A layout effect runs before the error is painted, so no keystroke gets lost.
  useLayoutEffect(() => {
    // Disabling a field removes its focus, but the user wants to continue typing there.
    if (!busy && focused.current instanceof HTMLElement) focused.current.focus();
  }, [busy]);

  return {
    busy,
    error,
    setError,
    rest: () => setBusy(false),
    async run(action) {
      focused.current = document.activeElement;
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
