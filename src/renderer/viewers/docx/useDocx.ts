import { type RefObject, useEffect, useState } from 'react';
import { useFileBytes } from '../../app/files/fileBytes';
import { type MissingCounts, renderDocx } from './renderDocx';

const NOTHING_MISSING: MissingCounts = { charts: 0, drawings: 0 };

export interface DocxState {
  /** Width in pixels at full size, or 0 until the document has been rendered. */
  readonly pageWidth: number;
  readonly missing: MissingCounts;
  readonly loading: boolean;
  readonly error: string | null;
}

/** Renders a Word document into an element. */
export function useDocx(source: string | undefined, bodyRef: RefObject<HTMLElement | null>): DocxState {
  const { bytes, error: readError } = useFileBytes(source);
  const [pageWidth, setPageWidth] = useState(0);
  const [missing, setMissing] = useState(NOTHING_MISSING);
  const [error, setError] = useState<string | null>(null);

  useEffect(() => {
    const body = bodyRef.current;
    if (!bytes || !body) return;
    const stop = new AbortController();
    renderDocx(bytes, body, stop.signal).then(
      (counts) => {
        if (stop.signal.aborted) return;
        setMissing(counts);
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
      setMissing(NOTHING_MISSING);
      setError(null);
    };
  }, [bytes, bodyRef]);

  const shown = readError ?? error;
  return { pageWidth, missing, error: shown, loading: shown === null && pageWidth === 0 };
}
