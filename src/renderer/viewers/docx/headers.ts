import { attributeOf } from './xml';

/**
 * Names all headers and footers in each section. A section that names none continues those of the section
 * before, and the library doesn't.
 */
export function completeHeaders(root: Element): void {
  const references = new Map<string, Element>();
  for (const section of root.querySelectorAll('body > sectPr, body > p > pPr > sectPr')) {
    for (const name of ['headerReference', 'footerReference']) {
      const own = [...section.querySelectorAll(`:scope > ${name}`)];
      for (const type of ['default', 'first', 'even']) {
        const key = `${name} ${type}`;
        const reference = own.find((element) => attributeOf(element, 'type') === type);
        if (reference) references.set(key, reference);
        else section.append(references.get(key)?.cloneNode() ?? blank(section, name, type));
      }
    }
  }
}

/** Without this reference to nothing, the library would use the default header where Word shows none. */
function blank(section: Element, name: string, type: string): Element {
  const reference = section.ownerDocument.createElementNS(section.namespaceURI, name);
  reference.setAttribute('type', type);
  return reference;
}
