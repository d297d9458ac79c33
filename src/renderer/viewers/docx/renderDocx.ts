import { type Options, parseAsync, renderDocument } from 'docx-preview';
import { readAs } from '../../app/files/readAs';
import { isHeavySvgUrl } from '../../kit/pictures/heavySvg';
import { completeText } from './completeText';
import { confineStyles } from './confineStyles';
import { completeLists, numberParagraphs } from './numberParagraphs';
import { type Picture, placePictures, readPictures } from './placePictures';
import { scanDocx } from './scanDocx';
import { plainBullets, plainSigns } from './symbolFonts';
import { completeShapes, growTextBoxes } from './textBoxes';
import type { WordFile, WordStyle } from './wordFile';

const SLICE_MS = 30;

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

/** Functions that complete the parts of a file, keyed by the name of their XML element. */
const COMPLETED: Readonly<Record<string, (root: Element) => boolean>> = {
  document: completeText,
  hdr: completeText,
  ftr: completeText,
  footnotes: completeText,
  endnotes: completeText,
  numbering: completeLists,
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
  const { nodes, missingCharts } = await readAs('Word', bytes, async () => ({
    missingCharts: await scanDocx(bytes),
    nodes: await renderCompletely(bytes),
  }));
  for (const node of nodes) {
    if (!(node instanceof HTMLElement)) continue;
    showSigns(node);
    growTextBoxes(node);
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

/** Replaces the pictures that can't be shown. The browser would show its sign for broken pictures. */
function describeMissingPictures(node: HTMLElement): void {
  for (const picture of node.querySelectorAll('img')) {
    const describe = (text: string) => {
      const note = document.createElement('span');
      note.className = 'docx-missing-picture';
      note.textContent = text;
      picture.replaceWith(note);
    };
    const address = picture.getAttribute('src');
    // Browsers can't read TIFF and Windows metafiles.
    const describeUnknown = () => describe('This picture can only be shown by Word.');
    // The library writes "null" if the document doesn't contain the picture.
    if (!address || address === 'null') describe('This picture is not part of the file.');
    else if (picture.complete && picture.naturalWidth === 0) describeUnknown();
    else picture.addEventListener('error', describeUnknown);
  }
}

async function renderCompletely(bytes: Uint8Array): Promise<readonly Node[]> {
  // With `keepOrigin`, which the types lack, the library keeps the XML that it has parsed.
  const file: WordFile = await parseAsync(bytes, { ...OPTIONS, keepOrigin: true } as typeof OPTIONS);
  const pictures: Picture[] = [];
  for (const part of file.parts) {
    const root = part._xmlDocument.documentElement;
    const changes = [COMPLETED[root.localName]?.(root), completeShapes(root), readPictures(root, pictures)];
    if (changes.includes(true)) part.parseXml(root);
  }
  placePictures(file, pictures);
  const toUrl = file.blobToURL.bind(file);
  file.blobToURL = async (blob, path) => {
    const url = await toUrl(blob, path);
    return url && isHeavySvgUrl(url) ? null : url;
  };
  const showNumbers = numberParagraphs(file);
  const nodes = await renderDocument(file, OPTIONS);
  const elements = nodes.filter((node) => node instanceof HTMLElement);
  showNumbers(elements);
  markHeadings(elements, file.stylesPart?.styles ?? []);
  return nodes;
}

/**
 * Lets screen readers find the headings. Programs translate the ids of the styles, but not the names, such as
 * "heading 1".
 */
function markHeadings(elements: readonly HTMLElement[], styles: readonly WordStyle[]): void {
  for (const { name, cssName } of styles) {
    const [, level] = /^heading ([1-9])$/i.exec(name ?? '') ?? [];
    if (!level || !cssName) continue;
    for (const heading of elements.flatMap((element) => [...element.getElementsByClassName(cssName)])) {
      if (!heading.matches('p') || !heading.textContent) continue;
      heading.role = 'heading';
      heading.ariaLevel = level;
    }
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
