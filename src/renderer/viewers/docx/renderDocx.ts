import { type Options, renderDocument } from 'docx-preview';
import { readAs } from '../../app/files/readAs';
import { eachInSlices } from '../../models/eachInSlices';
import { yieldToEventLoop } from '../../models/yieldToEventLoop';
import { besideOthers, type DocumentComment, readComments } from './comments';
import { completeText } from './completeText';
import { confineStyles } from './confineStyles';
import { showPageNumbers } from './fields';
import { closeParagraphs, correctFormats } from './formats';
import { completeHeaders } from './headers';
import { joinSections } from './joinSections';
import { numberFootnotes } from './notes';
import { completeLists, indentNumbers, numberParagraphs } from './numberParagraphs';
import { exposeMargins } from './pagePosition';
import { parseDocx } from './parseDocx';
import { type Picture, placePictures, readPictures, releaseAnchors } from './placePictures';
import { completeShapes, drawShapes } from './shapes';
import { plainBullets, plainSigns } from './symbolFonts';
import { readTabStops } from './tabs';
import type { WordStyle } from './wordFile';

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
  document: (root) => {
    completeHeaders(root);
    completeText(root);
    return true;
  },
  hdr: completeText,
  ftr: completeText,
  footnotes: completeText,
  endnotes: completeText,
  numbering: completeLists,
};

export interface ShownDocument {
  readonly comments: readonly DocumentComment[];
  /** Whether the document has tracked changes, which are shown as if they were accepted. */
  readonly hasChanges: boolean;
  /** Numbers of what is left out, keyed by what it is called. */
  readonly missing: Readonly<Record<string, number>>;
}

/** Renders the document into an element. Rejects with an "AbortError" when aborted. */
export async function renderDocx(
  bytes: Uint8Array<ArrayBuffer>,
  body: HTMLElement,
  signal: AbortSignal,
): Promise<ShownDocument> {
  const { nodes, placeTabs, ...shown } = await readAs('Word', bytes, () => renderCompletely(bytes));
  for (const node of nodes) {
    if (!(node instanceof HTMLElement)) continue;
    showSigns(node);
    drawShapes(node);
    releaseAnchors(node);
    describeMissingPictures(node);
  }
  confineStyles(nodes);
  const wrapper = nodes.findLast((node) => node instanceof HTMLElement);
  const pages = [...(wrapper?.children ?? [])].filter((page) => page instanceof HTMLElement);
  wrapper?.replaceChildren();
  signal.throwIfAborted();
  body.replaceChildren(...nodes);
  const showPage = ([index, page]: readonly [number, HTMLElement]) => {
    page.setAttribute('data-page', String(index + 1));
    exposeMargins(page);
    showPageNumbers(page, index + 1, pages.length);
    wrapper?.append(page);
    indentNumbers(page);
    // Lays out this page now, so that the loop can pause in time.
    page.getBoundingClientRect();
    placeTabs(page);
  };
  await eachInSlices([...pages.entries()], showPage, { signal });
  // Embedded fonts are loaded when the first page needs them, and change the widths of texts.
  if (document.fonts.status === 'loading') {
    await document.fonts.ready;
    await eachInSlices(pages, placeTabs, { signal });
  }
  return { ...shown, comments: besideOthers(shown.comments) };
}

/** Replaces the pictures that can't be shown. The browser would show its sign for broken pictures. */
function describeMissingPictures(node: HTMLElement): void {
  for (const picture of node.querySelectorAll('img')) {
    const describe = (text: string) => {
      const note = document.createElement('span');
      note.className = 'docx-missing-picture';
      note.textContent = text;
      note.title = text;
      // Pictures that take no room have none for the note either.
      const { position, left, top, width } = picture.style;
      if (position === 'absolute') Object.assign(note.style, { position, left, top, width });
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

interface RenderedFile extends ShownDocument {
  readonly nodes: readonly Node[];
  /** Places the tabs of a page that has been laid out. */
  readonly placeTabs: (page: HTMLElement) => void;
}

async function renderCompletely(bytes: Uint8Array): Promise<RenderedFile> {
  const file = await parseDocx(bytes, OPTIONS);
  const pictures: Picture[] = [];
  const missingDrawings = new Set<Element | null>();
  let hasChanges = false;
  /** Number of charts and diagrams. */
  let charts = 0;
  /** Number of passages that are stored as a file of their own, such as a web page. */
  let texts = 0;
  for (const part of file.parts) {
    // Each step takes up to a second for a table of 10,000 cells.
    await yieldToEventLoop();
    const root = part._xmlDocument.documentElement;
    charts += root.querySelectorAll('graphicData:is([uri$="/chart"], [uri$="/diagram"])').length;
    texts += root.querySelectorAll('altChunk').length;
    hasChanges ||= root.querySelector('ins, del, moveFrom') !== null;
    const changes = [
      keepFallbacks(root),
      COMPLETED[root.localName]?.(root),
      completeShapes(root, missingDrawings),
      readPictures(root, pictures),
      closeParagraphs(root, file),
    ];
    if (changes.includes(true)) part.parseXml(root);
  }
  placePictures(file, pictures);
  correctFormats(file);
  const showNumbers = numberParagraphs(file);
  const showFootnoteNumbers = numberFootnotes(file);
  const findComments = readComments(file);
  const joinPages = joinSections(file);
  const findTabs = readTabStops(file);
  await yieldToEventLoop();
  const nodes = await renderDocument(file, OPTIONS);
  const elements = nodes.filter((node) => node instanceof HTMLElement);
  joinPages(elements);
  showNumbers(elements);
  showFootnoteNumbers(elements);
  markHeadings(elements, file.stylesPart?.styles ?? []);
  return {
    nodes,
    missing: { chart: charts, drawing: missingDrawings.size, 'text passage': texts },
    placeTabs: findTabs(elements),
    comments: findComments(elements),
    hasChanges,
  };
}

/**
 * Some content is stored twice: as newer programs write it, and as a fallback for older ones. The library
 * only reads the fallback, and not everywhere, so this leaves nothing else. Returns whether anything had to
 * be changed.
 */
function keepFallbacks(root: Element): boolean {
  const pairs = root.querySelectorAll('AlternateContent');
  for (const pair of pairs) {
    const kept = ['Fallback', 'Choice'].map((name) => pair.querySelector(`:scope > ${name}`)).find(Boolean);
    pair.replaceWith(...(kept?.childNodes ?? []));
  }
  return pairs.length > 0;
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
