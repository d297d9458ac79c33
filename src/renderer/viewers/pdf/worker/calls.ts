import type { PageViewport, PDFPageProxy } from 'pdfjs-dist';

/** In points, as the page is shown. */
export interface PageSize {
  readonly width: number;
  readonly height: number;
}

/** A part of a page, in points from its top left corner. */
export interface PageRegion extends PageSize {
  readonly x: number;
  readonly y: number;
}

/** A picture of its own size, and where in it the page's corner lies; in device pixels. */
export interface PagePicture extends PageSize {
  readonly x: number;
  readonly y: number;
}

export interface PageText {
  readonly content: Awaited<ReturnType<PDFPageProxy['getTextContent']>>;
  /** What the text layer asks of it, without its methods. */
  readonly viewport: PageViewport;
}

/** What a page asks of the worker that holds its document. Pages count from 1. */
export type PdfCalls = {
  open(data: Uint8Array): { readonly pageCount: number; readonly pageSize: PageSize };
  sizes(first: number, count: number): readonly PageSize[];
  /**
   * Device pixels for each point tell the density. The canvas shows the drawing while it grows; the answer
   * is the finished one.
   */
  draw(canvas: OffscreenCanvas, pageNumber: number, region: PageRegion, density: number): ImageBitmap;
  /** As on paper. It needs no frames of the window, which may be minimised. */
  print(pageNumber: number, density: number, picture: PagePicture): ImageBitmap;
  text(pageNumber: number): PageText;
  close(): void;
};
