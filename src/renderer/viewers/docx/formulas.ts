/**
 * Rewrites the parts of formulas that the library leaves out, such as a letter with an index and an exponent.
 * Returns whether anything had to be changed.
 */
export function completeFormulas(root: Element): boolean {
  const parts = root.querySelectorAll(
    'oMath :is(sSubSup, acc, borderBox, phant, limUpp, d:not(:has(> dPr)), groupChr:not(:has(> groupChrPr)))',
  );
  for (const part of parts) {
    const create = (name: string, ...children: readonly (Element | null)[]) => {
      const element = root.ownerDocument.createElementNS(part.namespaceURI, name);
      element.append(...children.filter((child) => child !== null));
      return element;
    };
    const child = (name: string) => part.querySelector(`:scope > ${name}`);
    switch (part.localName) {
      case 'sSubSup':
        part.replaceWith(create('sSup', create('e', create('sSub', child('e'), child('sub'))), child('sup')));
        break;
      case 'd':
      case 'groupChr':
        // The library fails without these properties.
        part.prepend(create(`${part.localName}Pr`));
        break;
      default:
        part.replaceWith(create('box', ...part.children));
    }
  }
  return parts.length > 0;
}
