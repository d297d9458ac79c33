import { type Options, parseAsync, renderDocument } from 'docx-preview';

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
  // Web pages inside a document would be framed with the rights of this one.
  renderAltChunks: false,
};

/** The document's styles and, last, the wrapper of its pages. */
export async function renderDocx(bytes: Uint8Array): Promise<readonly Node[]> {
  const nodes = await renderDocument(await parseAsync(bytes, OPTIONS), OPTIONS);
  for (const node of nodes) {
    if (!(node instanceof HTMLElement)) continue;
    for (const [index, page] of node.querySelectorAll<HTMLElement>('section.docx').entries()) {
      page.dataset.page = String(index + 1);
    }
  }
  return nodes;
}
