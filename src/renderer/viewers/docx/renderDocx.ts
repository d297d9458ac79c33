import { type Options, parseAsync, renderDocument } from 'docx-preview';
import { readAs } from '../../app/files/readAs';
import { confineStyles } from './confineStyles';
import { plainBullets, plainSigns } from './symbolFonts';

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

/** Renders the document into an element, until it is complete or the signal is aborted. */
export async function renderDocx(bytes: Uint8Array, body: HTMLElement, signal: AbortSignal): Promise<void> {
  const nodes = await readAs('Word', bytes, async () =>
    renderDocument(await parseAsync(bytes, OPTIONS), OPTIONS),
  );
  for (const node of nodes) if (node instanceof HTMLElement) showSigns(node);
  confineStyles(nodes);
  const wrapper = nodes.findLast((node) => node instanceof HTMLElement);
  const pages = wrapper ? [...wrapper.children] : [];
  wrapper?.replaceChildren();
  if (signal.aborted) return;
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
    if (signal.aborted) return;
    start = performance.now();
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
