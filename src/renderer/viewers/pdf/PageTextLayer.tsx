// The viewer components of the PDF library expect the library itself in a global variable.
import 'pdfjs-dist/legacy/build/pdf.mjs';
import { TextLayerBuilder } from 'pdfjs-dist/legacy/web/pdf_viewer.mjs';
import { useEffect, useRef } from 'react';
import type { PdfDocument } from './PdfDocument';
import { runNearestFirst } from './runNearestFirst';
import type { PageText } from './worker/calls';

export interface PageTextLayerProps {
  readonly pdf: PdfDocument;
  readonly pageNumber: number;
  readonly active: boolean;
}

/**
 * Places the text of a page invisibly over its drawing, so that it can be selected. The layer is built once
 * and zooms through CSS.
 */
export function PageTextLayer({ pdf, pageNumber, active }: PageTextLayerProps) {
  const holder = useRef<HTMLDivElement>(null);
  const built = useRef<TextLayerBuilder>(null);

  useEffect(() => {
    const element = holder.current;
    if (!active || !element || built.current) return;
    const stop = new AbortController();
    const build = async () => {
      const text = await runNearestFirst(element, stop.signal, () => pdf.text(pageNumber));
      if (!text || stop.signal.aborted) return;
      const { content, viewport } = text;
      const streamTextContent = () => inPieces(content, stop.signal);
      const layer = new TextLayerBuilder({ pdfPage: { streamTextContent } as never });
      // Pages must not be separate stops for the Tab key.
      layer.div.tabIndex = -1;
      // The size refers to the page before it was turned. CSS turns the layer together with the page.
      const { pageWidth = 0, pageHeight = 0 } = viewport.rawDims as Readonly<Record<string, number>>;
      // Large sheets can have a unit of several points.
      const { userUnit } = viewport;
      layer.div.style.width = `${pageWidth * userUnit}px`;
      layer.div.style.height = `${pageHeight * userUnit}px`;
      layer.div.style.setProperty('--total-scale-factor', String(userUnit));
      element.replaceChildren(layer.div);
      await layer.render({ viewport } as Parameters<TextLayerBuilder['render']>[0]);
      if (stop.signal.aborted) layer.cancel();
      else built.current = layer;
    };
    // Without its text layer, a page can still be read.
    build().catch(() => {});
    return () => stop.abort();
  }, [pdf, pageNumber, active]);

  useEffect(() => () => built.current?.cancel(), []);

  return <div ref={holder} className="dolva-pdf-text" />;
}

const PIECE = 250;

/**
 * Splits the text into chunks, one for each frame. A plan can contain tens of thousands of texts, which would
 * otherwise block the page.
 */
function inPieces({ items, ...rest }: PageText['content'], signal: AbortSignal): ReadableStream {
  let at = 0;
  return new ReadableStream({
    async pull(controller) {
      await new Promise(requestAnimationFrame);
      signal.throwIfAborted();
      controller.enqueue({ ...rest, items: items.slice(at, at + PIECE) });
      at += PIECE;
      if (at >= items.length) controller.close();
    },
  });
}
