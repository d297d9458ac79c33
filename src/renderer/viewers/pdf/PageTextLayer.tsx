// Its viewer parts look for the library itself in a global variable.
import 'pdfjs-dist';
import { TextLayerBuilder } from 'pdfjs-dist/web/pdf_viewer.mjs';
import { useEffect, useRef } from 'react';
import type { PdfDocument } from './PdfDocument';
import { runNearestFirst } from './turns';
import type { PageText } from './worker/calls';

export interface PageTextLayerProps {
  readonly pdf: PdfDocument;
  readonly pageNumber: number;
  readonly active: boolean;
}

/** The text of a page, laid invisibly over its drawing. It is built once and follows the zoom by its styles. */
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
      // A page is no stop of its own on the way through the window.
      layer.div.tabIndex = -1;
      // Of the page as it was before it was turned; the styles turn the layer with it.
      const { pageWidth, pageHeight } = viewport.rawDims as Readonly<Record<string, number>>;
      layer.div.style.width = `${pageWidth}px`;
      layer.div.style.height = `${pageHeight}px`;
      element.replaceChildren(layer.div);
      await layer.render({ viewport } as Parameters<TextLayerBuilder['render']>[0]);
      if (stop.signal.aborted) layer.cancel();
      else built.current = layer;
    };
    // Without its text a page can still be read.
    build().catch(() => {});
    return () => stop.abort();
  }, [pdf, pageNumber, active]);

  useEffect(() => () => built.current?.cancel(), []);

  return <div ref={holder} className="dolva-pdf-text" />;
}

const PIECE = 250;

/** A plan can hold ten thousands of texts; between the pieces the page stays at hand. */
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
