import { markPageNumber, removeInnerFields, showChoice } from './fields';
import { completeFormulas } from './formulas';
import { isSet } from './xml';

/** Elements that only surround content. The library would leave the content out as well. */
const WRAPPERS = ['sdt', 'sdtContent', 'fldSimple', 'ins', 'moveTo', 'smartTag', 'customXml', 'dir', 'bdo'];
const WRAPPER_PROPERTIES = ['sdtPr', 'sdtEndPr', 'smartTagPr', 'customXmlPr'];
/** Content that a tracked change has removed. */
const REMOVED = ['del', 'moveFrom'];

/** Characters that have an element of their own, and what the library draws in their place. */
const SIGNS: Readonly<Record<string, readonly [name: string, text: string]>> = {
  noBreakHyphen: ['t', '\u2011'],
  softHyphen: ['t', '\u00ad'],
  ptab: ['tab', ''],
  cr: ['br', ''],
};

/**
 * Changes the XML of a text, so that the library shows all words that Word shows, and none that a tracked
 * change has removed. Returns whether anything had to be changed.
 */
export function completeText(root: Element): boolean {
  let isChanged = false;
  /** Calls back for elements of the text, but not for those of pictures or formulas with the same names. */
  const forEach = (names: readonly string[], change: (element: Element) => void) => {
    for (const element of root.querySelectorAll(names.join())) {
      if (element.namespaceURI !== root.namespaceURI) continue;
      change(element);
      isChanged = true;
    }
  };
  forEach(['trPr > del'], (mark) => {
    const table = mark.closest('tbl');
    mark.closest('tr')?.remove();
    if (!table?.querySelector('tr')) table?.remove();
  });
  forEach([...REMOVED.map(outsideOfProperties), ...WRAPPER_PROPERTIES], (element) => element.remove());
  forEach(['fldSimple'], markPageNumber);
  forEach(WRAPPERS.map(outsideOfProperties), (element) => {
    while (element.firstChild) element.before(element.firstChild);
    element.remove();
  });
  forEach(
    REMOVED.map((name) => `pPr > rPr > ${name}`),
    (mark) => joinWithNext(mark.closest('p')),
  );
  forEach(Object.keys(SIGNS), (element) => {
    const [name, text] = SIGNS[element.localName] ?? [];
    if (!name) return;
    const drawn = root.ownerDocument.createElementNS(root.namespaceURI, name);
    drawn.textContent = text ?? '';
    element.replaceWith(drawn);
  });
  // The library ignores double lines, and draws only the last line of a text that is also underlined.
  forEach(['rPr > strike', 'rPr > dstrike'], (line) => {
    if (isSet(line))
      line.parentElement?.append(root.ownerDocument.createElementNS(root.namespaceURI, 'strike'));
  });
  // The library leaves out characters that have a phonetic guide above them.
  forEach(['r:has(> ruby)'], (run) => run.replaceWith(...run.querySelectorAll('rubyBase > r')));
  forEach(['p:has(> r > fldChar)'], removeInnerFields);
  forEach(['instrText'], markPageNumber);
  forEach(['fldChar > ffData > checkBox', 'fldChar > ffData > ddList'], showChoice);
  // The library leaves out each run that contains a part of a field, even if it contains text, too.
  forEach(['r:has(> t) > fldChar', 'r:has(> t) > instrText'], (element) => element.remove());
  return completeFormulas(root) || isChanged;
}

/** In properties, the same names mark a change of a whole row, cell or paragraph. */
const outsideOfProperties = (name: string) => `${name}:not(rPr > *, trPr > *, tcPr > *, numPr > *)`;

/** Joins a paragraph whose end was removed with the next one, which keeps its own format. */
function joinWithNext(paragraph: Element | null): void {
  const next = paragraph?.nextElementSibling;
  if (!paragraph || paragraph.querySelector('sectPr')) return;
  const content = [...paragraph.children].filter(({ localName }) => localName !== 'pPr');
  if (next?.localName === 'p') {
    const properties = [...next.children].find(({ localName }) => localName === 'pPr');
    if (properties) properties.after(...content);
    else next.prepend(...content);
  } else if (content.length > 0 || !next) {
    return;
  }
  paragraph.remove();
}
