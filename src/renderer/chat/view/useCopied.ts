import { useEffect, useRef, useState } from 'react';

/** Copies a text and reports it as copied for a moment. `copy` rejects if the clipboard refuses the text. */
export function useCopied(shownMs = 1200): {
  readonly copied: boolean;
  readonly copy: (text: string) => Promise<void>;
} {
  const [copied, setCopied] = useState(false);
  const timer = useRef<ReturnType<typeof setTimeout>>(undefined);
  useEffect(() => () => clearTimeout(timer.current), []);

  const copy = async (text: string) => {
    await navigator.clipboard.writeText(text);
    setCopied(true);
    clearTimeout(timer.current);
    timer.current = setTimeout(() => setCopied(false), shownMs);
  };
  return { copied, copy };
}
