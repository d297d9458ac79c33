import type { PageViewport, PDFPageProxy } from 'pdfjs-dist';

/** Size of a page in points, as it is displayed. */
export interface PageSize {
  readonly width: number;
  readonly height: number;
}

/** A region of a page, in points from the top left corner. */
export interface PageRegion extends PageSize {
  readonly x: number;
  readonly y: number;
}

/** Size of an image, and the position of the page's corner in it, in device pixels. */
export interface PagePicture extends PageSize {
  readonly x: number;
  readonly y: number;
}

export interface PageText {
  readonly content: Awaited<ReturnType<PDFPageProxy['getTextContent']>>;
  /** Only the properties that the text layer reads. Methods can't be sent by a worker. */
  readonly viewport: PageViewport;
}

/** A comment that someone has added to a page, with its replies. */
export interface PageComment {
  /** Empty if the file doesn't name the author. */
  readonly author: string;
  readonly text: string;
  /** Position of the comment's top left corner, as fractions of the page's width and height. */
  readonly x: number;
  readonly y: number;
}

export interface OpenedPdf {
  readonly pageCount: number;
  /** Size of the first page. */
  readonly pageSize: PageSize;
}

/** Message for a page with a picture that the browser can't draw. */
export const LARGE_PICTURE = 'A picture on this page is too large to be shown here.';

/** Requests to the worker that holds a document. Page numbers start at 1. */
export type PdfCalls = {
  open(data: Uint8Array): OpenedPdf;
  /** Opens a file of `size` bytes at an address of the core, before the whole file has been read. */
  openLarge(address: string, size: number): OpenedPdf;
  /** Reads the rest of a large file. */
  readRest(): void;
  sizes(first: number, count: number): readonly PageSize[];
  /**
   * Draws a region with `density` device pixels per point. The drawing appears on the canvas step by step.
   * Returns the finished drawing.
   */
  draw(canvas: OffscreenCanvas, pageNumber: number, region: PageRegion, density: number): ImageBitmap;
  /** Draws a page as `draw` does, but also while the window is minimised. */
  capture(pageNumber: number, density: number, picture: PagePicture): ImageBitmap;
  text(pageNumber: number): PageText;
  /** Returns the texts of several pages, with their line breaks. */
  plainTexts(first: number, count: number): readonly string[];
  /** Returns a label for each page, such as "A-102", or null if the file has none. */
  labels(): readonly string[] | null;
  comments(pageNumber: number): readonly PageComment[];
  close(): void;
};
