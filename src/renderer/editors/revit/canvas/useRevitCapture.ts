import { useCallback, useEffect, useEffectEvent, useRef, useState } from 'react';
import { isRecord } from '../../../../shared/isRecord';
import { coreErrorMessage } from '../../../app/backend/coreErrorMessage';
import { readFileBytes } from '../../../app/files/fileBytes';
import { isHttpUrl } from '../../../app/tabs/tabKinds';
import { useRevit, useRevitStore } from '../editorContext';
import { readRevit } from '../revitReads';

const WIDTH_PX = 1600;
const CAPTURE_MS = 120_000;
/** Delay in ms after the last edit, so that several edits in a row cause only one capture. */
const REFRESH_DELAY_MS = 4000;

interface Picture {
  /** Object URL that is revoked when the image is replaced or the view is closed. */
  readonly url: string;
  readonly png: Blob;
  readonly at: number;
  /** Number of edits that the tab had seen when the image was requested. */
  readonly editCount: number;
}

export interface RevitCapture {
  readonly picture: Picture | null;
  readonly capturing: boolean;
  readonly error: string | null;
  /** Whether the model has changed since the image was captured. */
  readonly isStale: boolean;
  capture(): void;
}

/** Captures an image of a view in Revit. While the view is visible, the image is updated after edits. */
export function useRevitCapture(viewId: number | undefined, visible: boolean): RevitCapture {
  const store = useRevitStore();
  const [picture, setPicture] = useState<Picture | null>(null);
  const [capturing, setCapturing] = useState(false);
  const [error, setError] = useState<string | null>(null);
  const editCount = useRevit((state) => state.editCount);
  const lastEditAt = useRevit((state) => state.lastEditAt);
  const isStale = picture !== null && picture.editCount !== editCount;
  const isGone = useRef(false);

  const capture = useCallback(async () => {
    if (viewId === undefined) return;
    const { src, editCount: seen } = store.getState();
    setCapturing(true);
    setError(null);
    try {
      const png = await captureView(src, viewId);
      // The URL of the image would never be revoked after the view has been closed.
      if (isGone.current) return;
      setPicture({ url: URL.createObjectURL(png), png, at: Date.now(), editCount: seen });
    } catch (cause) {
      setError(coreErrorMessage(cause) || 'Revit could not capture the view');
    } finally {
      setCapturing(false);
    }
  }, [store, viewId]);

  useEffect(() => {
    isGone.current = false;
    return () => {
      isGone.current = true;
    };
  }, []);
  useEffect(() => (picture ? () => URL.revokeObjectURL(picture.url) : undefined), [picture]);

  // An earlier failure says nothing about a Revit that has just been connected.
  const isLive = useRevit(({ live }) => live?.state === 'live');
  useEffect(() => {
    if (isLive) setError(null);
  }, [isLive]);

  const begin = useEffectEvent(() => {
    if (!picture && !capturing) void capture();
  });
  useEffect(() => {
    if (visible && viewId !== undefined && error === null) begin();
  }, [visible, viewId, error]);

  useEffect(() => {
    if (!visible || !isStale || capturing || error !== null) return;
    const timer = setTimeout(() => void capture(), Math.max(0, lastEditAt + REFRESH_DELAY_MS - Date.now()));
    return () => clearTimeout(timer);
  }, [visible, isStale, capturing, error, lastEditAt, capture]);

  return { picture, capturing, error, isStale, capture: () => void capture() };
}

async function captureView(src: string, view: number): Promise<Blob> {
  if (isHttpUrl(src)) throw new Error('Captures need the desktop app with Revit open');
  const body = { view, size: { width: WIDTH_PX }, fit: true };
  const answer = await readRevit(src, 'capture', { body, timeoutMs: CAPTURE_MS });
  const file = isRecord(answer) ? (answer.output ?? answer.path) : null;
  if (typeof file !== 'string') throw new Error('Revit did not say where it wrote the image');
  return new Blob([await readFileBytes(file)], { type: 'image/png' });
}
