import { tableText } from '../table/copiedTable';

/** Signs between the two parts of a formula, keyed by the elements that contain them. */
const SIGNS: Readonly<Record<string, string>> = { mfrac: '/', msup: '^', msub: '_' };

/**
 * Returns a selected text for the agent, with tabs between the cells of a table. The browser's own plain text lacks
 * these and the numbers of clauses, and would let struck text look valid.
 */
export const readSelection = (range: Range): string => textIn(range.cloneContents()).replaceAll('~~~~', '');

const textIn = (node: Node): string => [...node.childNodes].map(textOf).join('');

function textOf(node: Node): string {
  if (node instanceof Text) return node.data;
  const { localName, style, dataset } = node as HTMLElement;
  if (localName === 'style') return '';
  // Cells that continue the one above are hidden, but still take up a column.
  const text = style?.display === 'none' ? '' : textIn(node);
  switch (localName) {
    case 'br':
      return '\n';
    case 'p':
      // A selection of whole paragraphs ends at the start of the next one.
      return `${text && (dataset.number ?? '')}${text}\n`;
    case 'td':
      return tableText([[text.trimEnd()]]) + '\t'.repeat((node as HTMLTableCellElement).colSpan);
    case 'tr':
      return `${text.slice(0, -1)}\n`;
    case 'sup':
      // Otherwise, the sign of a note would become the last digit of a price.
      return text && `^${text}`;
    case 'li':
      return `^${(node as HTMLLIElement).value} ${text}`;
    case 'msqrt':
      return `√(${text})`;
    case 'mfrac':
    case 'msup':
    case 'msub':
      return [...node.childNodes].map((part) => bracketed(textOf(part))).join(SIGNS[localName]);
    default:
      return text && style?.textDecoration.includes('line-through') ? `~~${text}~~` : text;
  }
}

const bracketed = (text: string) => (text.length > 1 ? `(${text})` : text);
