import { useEffect, useRef } from 'react';
import type { PdfDocument } from './PdfDocument';
import { runNearestFirst } from './turns';
import type { PageRegion } from './worker/calls';

export interface PageDrawingProps {
  readonly pdf: PdfDocument;
  readonly pageNumber: number;
  readonly region: PageRegion;
  /** Device pixels for each point. */
  readonly density: number;
  /** Only pages near the view are drawn; the others keep what they show. */
  readonly active: boolean;
}

/** A region of a page. What was drawn last stays, stretched, until the next drawing is finished. */
export function PageDrawing({ pdf, pageNumber, region, density, active }: PageDrawingProps) {
  const holder = useRef<HTMLDivElement>(null);
  const drawn = useRef<Pick<PageDrawingProps, 'region' | 'density'>>(null);

  useEffect(() => {
    const element = holder.current;
    if (!active || !element || (drawn.current?.region === region && drawn.current.density === density))
      return;
    const stop = new AbortController();
    runNearestFirst(element, stop.signal, async () => {
      const canvas = makeCanvas(region, density);
      // Behind what is there already; on an empty page the drawing can be seen growing.
      element.prepend(canvas);
      try {
        const drawing = await pdf.draw(canvas, pageNumber, region, density, stop.signal);
        element.replaceChildren(makeKeptCanvas(drawing, canvas));
        drawn.current = { region, density };
      } catch (error) {
        canvas.remove();
        if (!stop.signal.aborted) console.error('[PdfViewer] page render failed', pageNumber, error);
      }
    });
    return () => stop.abort();
  }, [pdf, pageNumber, region, density, active]);

  return <div ref={holder} className="absolute inset-0" />;
}

/** What a worker drew goes as soon as the worker forgets its canvas, and would leave a white page. */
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
  // Exactly one pixel of the canvas for one of the screen, or the drawing would blur.
  const place = { left: x, top: y, width: canvas.width / density, height: canvas.height / density };
  for (const [side, points] of Object.entries(place)) {
    canvas.style.setProperty(side, `calc(var(--total-scale-factor) * ${points}px)`);
  }
  return canvas;
}
