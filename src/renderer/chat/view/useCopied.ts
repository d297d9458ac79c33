import { useEffect, useRef, useState } from 'react';

/**
 * Copies a text and reports it as copied for a moment. `copy` rejects if the clipboard refuses the text.
 * Programs that can show formatted text paste its `markup` instead, if there is any.
 */
export function useCopied(shownMs = 1200): {
  readonly copied: boolean;
  readonly copy: (text: string, markup?: string) => Promise<void>;
} {
  const [copied, setCopied] = useState(false);
  const timer = useRef<ReturnType<typeof setTimeout>>(undefined);
  useEffect(() => () => clearTimeout(timer.current), []);

  const copy = async (text: string, markup?: string) => {
    const contents = Object.entries({ 'text/plain': text, ...(markup && { 'text/html': markup }) });
    const blobs = contents.map(([type, content]) => [type, new Blob([content], { type })]);
    await navigator.clipboard.write([new ClipboardItem(Object.fromEntries(blobs))]);
    setCopied(true);
    clearTimeout(timer.current);
    timer.current = setTimeout(() => setCopied(false), shownMs);
  };
  return { copied, copy };
}
