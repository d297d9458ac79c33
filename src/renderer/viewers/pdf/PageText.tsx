import type { PDFPageProxy } from 'pdfjs-dist';
import { TextLayerBuilder } from 'pdfjs-dist/web/pdf_viewer.mjs';
import { useEffect, useRef } from 'react';

export interface PageTextProps {
  readonly page: PDFPageProxy;
  readonly active: boolean;
}

/** The runs of text are measured at this scale, large enough for their widths to be exact. */
const MEASURING_SCALE = 2;

/** The text of a page, laid invisibly over its drawing. It is built once and follows the zoom by its styles. */
export function PageText({ page, active }: PageTextProps) {
  const holder = useRef<HTMLDivElement>(null);
  const built = useRef<TextLayerBuilder>(null);

  useEffect(() => {
    if (!active || built.current) return;
    const layer = new TextLayerBuilder({ pdfPage: page });
    // A page is no stop of its own on the way through the window.
    layer.div.tabIndex = -1;
    holder.current?.replaceChildren(layer.div);
    const viewport = page.getViewport({ scale: MEASURING_SCALE });
    // Its type asks for images too, which are for menus over pictures.
    const options = { viewport, textContentParams: {} } as Parameters<TextLayerBuilder['render']>[0];
    layer.render(options).then(
      () => {
        built.current = layer;
      },
      // Without its text a page can still be read.
      () => {},
    );
    return () => {
      if (built.current !== layer) layer.cancel();
    };
  }, [page, active]);

  useEffect(() => () => built.current?.cancel(), []);

  return <div ref={holder} />;
}
