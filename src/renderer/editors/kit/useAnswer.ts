import { useEffect, useRef, useState } from 'react';

const AGAIN_MS = 3000;

export interface Answer<Value> {
  /** The last one; null before the first. */
  readonly value: Value | null;
  /** The program did not answer. It is asked again until it does. */
  readonly isMissing: boolean;
}

/** What a program tells for a list that is shown; `key` names it. Null and a rejection are no answers. */
export function useAnswer<Value>(key: string, read: () => Promise<Value | null>): Answer<Value> {
  const [answer, setAnswer] = useState<Answer<Value>>({ value: null, isMissing: false });
  const readNow = useRef(read);
  readNow.current = read;
  // biome-ignore lint/correctness/useExhaustiveDependencies: another key names another list.
  useEffect(() => {
    let timer: ReturnType<typeof setTimeout> | undefined;
    let isCurrent = true;
    setAnswer({ value: null, isMissing: false });
    async function ask(): Promise<void> {
      const value = await readNow.current().catch(() => null);
      if (!isCurrent) return;
      setAnswer({ value, isMissing: value === null });
      if (value === null) timer = setTimeout(() => void ask(), AGAIN_MS);
    }
    void ask();
    return () => {
      isCurrent = false;
      clearTimeout(timer);
    };
  }, [key]);
  return answer;
}

export const missingAnswerText = (program: string): string =>
  `${program} has not answered. Look there for a dialog; Dolva keeps asking.`;
