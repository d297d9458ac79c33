import { useEffect, useRef, useState } from 'react';
import type { PdfDocument } from './PdfDocument';
import { runNearestFirst } from './runNearestFirst';
import { LARGE_PICTURE, type PageRegion } from './worker/calls';

/** Time in ms after which the user is told that a page is still being drawn. */
const SLOW_MS = 3000;
const UNREADABLE = 'This page can’t be read. It is damaged.';

export interface PageDrawingProps {
  readonly pdf: PdfDocument;
  readonly pageNumber: number;
  readonly region: PageRegion;
  /** Device pixels per point. */
  readonly density: number;
  /**
   * Whether the page is near the visible area. Other pages aren't drawn again, but keep their last drawing.
   */
  readonly active: boolean;
}

/** Draws a region of a page. The last drawing stays, stretched to size, until the next one is finished. */
export function PageDrawing({ pdf, pageNumber, region, density, active }: PageDrawingProps) {
  const holder = useRef<HTMLDivElement>(null);
  const [note, setNote] = useState<string | null>(null);
  const drawn = useRef<Pick<PageDrawingProps, 'region' | 'density'>>(null);

  useEffect(() => {
    const element = holder.current;
    if (!active || !element || (drawn.current?.region === region && drawn.current.density === density))
      return;
    const stop = new AbortController();
    runNearestFirst(element, stop.signal, async () => {
      const canvas = makeCanvas(region, density);
      // Placed behind the last drawing. If there is none, the user sees the new one appear step by step.
      element.prepend(canvas);
      const slow = setTimeout(() => !drawn.current && setNote('Still drawing this page…'), SLOW_MS);
      stop.signal.addEventListener('abort', () => clearTimeout(slow));
      try {
        const drawing = await pdf.draw(canvas, pageNumber, region, density, stop.signal);
        setNote(null);
        element.replaceChildren(makeKeptCanvas(drawing, canvas));
        drawn.current = { region, density };
      } catch (error) {
        canvas.remove();
        if (error instanceof Error && error.message === LARGE_PICTURE) {
          drawn.current = { region, density };
          setNote(LARGE_PICTURE);
        } else if (!stop.signal.aborted) {
          setNote(drawn.current ? null : UNREADABLE);
          console.error('[PdfViewer] page render failed', pageNumber, error);
        }
      } finally {
        clearTimeout(slow);
      }
    });
    return () => stop.abort();
  }, [pdf, pageNumber, region, density, active]);

  return (
    <>
      <div ref={holder} className="absolute inset-0" />
      {note && <p className="dolva-pdf-note">{note}</p>}
    </>
  );
}

/**
 * Copies a drawing to a canvas of the page. The canvas on which the worker drew turns blank when the worker
 * releases it.
 */
function makeKeptCanvas(drawing: ImageBitmap, drawn: HTMLCanvasElement): HTMLCanvasElement {
  const { width, height } = drawing;
  const canvas = Object.assign(document.createElement('canvas'), { width, height });
  canvas.style.cssText = drawn.style.cssText;
  canvas.getContext('2d')?.drawImage(drawing, 0, 0);
  drawing.close();
  return canvas;
}

function makeCanvas({ x, y, width, height }: PageRegion, density: number): HTMLCanvasElement {
  const canvas = document.createElement('canvas');
  canvas.width = Math.floor(width * density);
  canvas.height = Math.floor(height * density);
  // The canvas must match the pixels of the screen exactly, or the drawing would be blurred.
  const place = { left: x, top: y, width: canvas.width / density, height: canvas.height / density };
  for (const [side, points] of Object.entries(place)) {
    canvas.style.setProperty(side, `calc(var(--total-scale-factor) * ${points}px)`);
  }
  return canvas;
}
