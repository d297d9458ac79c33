import { type Options, parseAsync, renderDocument } from 'docx-preview';
import { readAs } from '../../app/files/readAs';
import { isHeavySvgUrl } from '../../kit/heavySvg';
import { confineStyles } from './confineStyles';
import { scanDocx } from './scanDocx';
import { plainBullets, plainSigns } from './symbolFonts';

const SLICE_MS = 30;

/** The part of the library's document that is used here. */
interface ParsedDocx {
  /** Returns the address of a picture or font of the document. */
  blobToURL(blob: Blob | null, path: string): Promise<string | null>;
}

const OPTIONS: Partial<Options> = {
  className: 'docx',
  inWrapper: true,
  breakPages: true,
  ignoreLastRenderedPageBreak: true,
  useBase64URL: true,
  renderHeaders: true,
  renderFooters: true,
  renderFootnotes: true,
  renderEndnotes: true,
  trimXmlDeclaration: true,
  // Web pages inside a document would run with the rights of this page.
  renderAltChunks: false,
};

/**
 * Renders the document into an element, until it is complete or the signal is aborted. Returns the number of
 * charts and diagrams that are left out.
 */
export async function renderDocx(
  bytes: Uint8Array<ArrayBuffer>,
  body: HTMLElement,
  signal: AbortSignal,
): Promise<number> {
  const { nodes, missingCharts } = await readAs('Word', bytes, async () => {
    const charts = await scanDocx(bytes);
    const parsed: ParsedDocx = await parseAsync(bytes, OPTIONS);
    const toUrl = parsed.blobToURL.bind(parsed);
    parsed.blobToURL = async (blob, path) => {
      const url = await toUrl(blob, path);
      return url && isHeavySvgUrl(url) ? null : url;
    };
    return { nodes: await renderDocument(parsed, OPTIONS), missingCharts: charts };
  });
  for (const node of nodes) {
    if (!(node instanceof HTMLElement)) continue;
    showSigns(node);
    describeMissingPictures(node);
  }
  confineStyles(nodes);
  const wrapper = nodes.findLast((node) => node instanceof HTMLElement);
  const pages = wrapper ? [...wrapper.children] : [];
  wrapper?.replaceChildren();
  if (signal.aborted) return missingCharts;
  body.replaceChildren(...nodes);
  let start = performance.now();
  for (const [index, page] of pages.entries()) {
    page.setAttribute('data-page', String(index + 1));
    wrapper?.append(page);
    // Lays out this page now, so that the loop can pause in time. A long document takes seconds, during which
    // the window must stay usable.
    page.getBoundingClientRect();
    if (performance.now() - start < SLICE_MS) continue;
    await new Promise((resolve) => setTimeout(resolve));
    if (signal.aborted) return missingCharts;
    start = performance.now();
  }
  return missingCharts;
}

/** Replaces the pictures that a document only links to. The browser would show its sign for broken pictures. */
function describeMissingPictures(node: HTMLElement): void {
  for (const picture of node.querySelectorAll('img')) {
    const address = picture.getAttribute('src');
    // The library writes "null" if the document doesn't contain the picture.
    if (address && address !== 'null') continue;
    const note = document.createElement('span');
    note.className = 'docx-missing-picture';
    note.textContent = 'This picture is not part of the file.';
    picture.replaceWith(note);
  }
}

function showSigns(node: HTMLElement): void {
  if (node instanceof HTMLStyleElement) {
    node.textContent = plainBullets(node.textContent);
    return;
  }
  for (const run of node.querySelectorAll<HTMLElement>('[style*="font-family"]')) {
    const { fontFamily } = run.style;
    for (const text of run.childNodes) {
      if (text instanceof Text) text.data = plainSigns(text.data, fontFamily);
    }
  }
}
