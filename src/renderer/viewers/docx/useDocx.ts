import { type RefObject, useEffect, useState } from 'react';
import { useFileBytes } from '../../app/files/fileBytes';
import { renderDocx } from './renderDocx';

export interface DocxState {
  /** Width in pixels at full size, or 0 until the document has been rendered. */
  readonly pageWidth: number;
  /** Number of charts and diagrams that are left out. */
  readonly missingCharts: number;
  readonly loading: boolean;
  readonly error: string | null;
}

/** Renders a Word document into an element. */
export function useDocx(source: string | undefined, bodyRef: RefObject<HTMLElement | null>): DocxState {
  const { bytes, error: readError } = useFileBytes(source);
  const [pageWidth, setPageWidth] = useState(0);
  const [missingCharts, setMissingCharts] = useState(0);
  const [error, setError] = useState<string | null>(null);

  useEffect(() => {
    const body = bodyRef.current;
    if (!bytes || !body) return;
    const stop = new AbortController();
    renderDocx(bytes, body, stop.signal).then(
      (missing) => {
        if (stop.signal.aborted) return;
        setMissingCharts(missing);
        setPageWidth(body.querySelector<HTMLElement>('[data-page]')?.offsetWidth ?? 0);
      },
      (failure: unknown) => {
        if (stop.signal.aborted) return;
        setError((failure instanceof Error && failure.message) || 'This document could not be read.');
      },
    );
    return () => {
      stop.abort();
      body.replaceChildren();
      setPageWidth(0);
      setError(null);
    };
  }, [bytes, bodyRef]);

  const shown = readError ?? error;
  return { pageWidth, missingCharts, error: shown, loading: shown === null && pageWidth === 0 };
}
