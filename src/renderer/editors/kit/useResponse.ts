import { useEffect, useRef, useState } from 'react';

const RETRY_MS = 3000;

export interface Answer<Value> {
  /** Last value returned; null before the first response. */
  readonly value: Value | null;
  /** Whether the program did not respond. The request is repeated until it does. */
  readonly isMissing: boolean;
}

/**
 * Requests a value from a program, such as the entries of a list. `key` identifies the request. Null and
 * rejections count as missing responses. When `version` changes, the value is requested again, and the last one
 * stays until then.
 */
export function useResponse<Value>(
  key: string,
  read: () => Promise<Value | null>,
  version = 0,
): Answer<Value> {
  const [answer, setAnswer] = useState<Answer<Value>>({ value: null, isMissing: false });
  const readNow = useRef(read);
  readNow.current = read;
  const shownKey = useRef(key);
  // biome-ignore lint/correctness/useExhaustiveDependencies: a new key or version means a new request.
  useEffect(() => {
    let timer: ReturnType<typeof setTimeout> | undefined;
    let isCurrent = true;
    if (shownKey.current !== key) setAnswer({ value: null, isMissing: false });
    shownKey.current = key;
    async function ask(): Promise<void> {
      const value = await readNow.current().catch(() => null);
      if (!isCurrent) return;
      setAnswer((last) => ({ value: value ?? last.value, isMissing: value === null }));
      if (value === null) timer = setTimeout(() => void ask(), RETRY_MS);
    }
    void ask();
    return () => {
      isCurrent = false;
      clearTimeout(timer);
    };
  }, [key, version]);
  return answer;
}

export const missingResponseText = (program: string): string =>
  `${program} has not responded. Check whether a dialog is open there. Dolva keeps trying.`;
