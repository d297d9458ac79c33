import { type RefObject, useEffect, useState } from 'react';
import { useFileBytes } from '../../app/files/fileBytes';
import { renderDocx, type ShownDocument } from './renderDocx';

const NOTHING: ShownDocument = { comments: [], hasChanges: false, missing: {} };

export interface DocxState extends ShownDocument {
  /** Width in pixels at full size, or 0 until the document has been rendered. */
  readonly pageWidth: number;
  readonly loading: boolean;
  readonly error: string | null;
}

/** Renders a Word document into an element. */
export function useDocx(source: string | undefined, bodyRef: RefObject<HTMLElement | null>): DocxState {
  const { bytes, error: readError } = useFileBytes(source);
  const [pageWidth, setPageWidth] = useState(0);
  const [shown, setShown] = useState(NOTHING);
  const [error, setError] = useState<string | null>(null);

  useEffect(() => {
    const body = bodyRef.current;
    if (!bytes || !body) return;
    const stop = new AbortController();
    renderDocx(bytes, body, stop.signal).then(
      (found) => {
        if (stop.signal.aborted) return;
        setShown(found);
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
      setShown(NOTHING);
      setError(null);
    };
  }, [bytes, bodyRef]);

  const problem = readError ?? error;
  return { ...shown, pageWidth, error: problem, loading: problem === null && pageWidth === 0 };
}
