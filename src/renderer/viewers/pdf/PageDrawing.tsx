import { type PDFPageProxy, RenderingCancelledException } from 'pdfjs-dist';
import { useEffect, useRef } from 'react';
import { inTurn } from './drawingTurns';

/** A part of a page, in points from its top left corner. */
export interface PageRegion {
  readonly x: number;
  readonly y: number;
  readonly width: number;
  readonly height: number;
}

export interface PageDrawingProps {
  readonly page: PDFPageProxy;
  readonly region: PageRegion;
  /** Device pixels for each point. */
  readonly density: number;
  /** Only pages near the view are drawn; the others keep what they show. */
  readonly active: boolean;
}

/** A region of a page. What was drawn last stays, stretched, until the next drawing is finished. */
export function PageDrawing({ page, region, density, active }: PageDrawingProps) {
  const holder = useRef<HTMLDivElement>(null);
  const drawn = useRef<{ readonly region: PageRegion; readonly density: number }>(null);

  useEffect(() => {
    const element = holder.current;
    if (!active || !element || (drawn.current?.region === region && drawn.current.density === density))
      return;
    const stop = new AbortController();
    const canvas = makeCanvas(region, density);
    // The first drawing can be seen growing.
    if (!element.firstChild) element.append(canvas);
    inTurn(element, stop.signal, async () => {
      const viewport = page.getViewport({
        scale: density,
        offsetX: -region.x * density,
        offsetY: -region.y * density,
      });
      const task = page.render({ canvas, viewport });
      stop.signal.addEventListener('abort', () => task.cancel());
      await task.promise;
      drawn.current = { region, density };
      show(element, canvas);
    }).catch((error: unknown) => {
      if (error instanceof RenderingCancelledException) return;
      console.error('[PdfViewer] page render failed', page.pageNumber, error);
    });
    return () => stop.abort();
  }, [page, region, density, active]);

  useEffect(() => {
    const element = holder.current;
    return () => {
      if (element) show(element);
    };
  }, []);

  return <div ref={holder} className="absolute inset-0" />;
}

function makeCanvas({ x, y, width, height }: PageRegion, density: number): HTMLCanvasElement {
  const canvas = document.createElement('canvas');
  canvas.width = Math.floor(width * density);
  canvas.height = Math.floor(height * density);
  for (const [side, points] of Object.entries({ left: x, top: y, width, height })) {
    canvas.style.setProperty(side, `calc(var(--total-scale-factor) * ${points}px)`);
  }
  return canvas;
}

/** The engine frees the memory of a canvas late unless told. */
function show(element: HTMLElement, ...canvases: HTMLCanvasElement[]): void {
  for (const old of element.querySelectorAll('canvas')) if (!canvases.includes(old)) old.width = 0;
  element.replaceChildren(...canvases);
}
