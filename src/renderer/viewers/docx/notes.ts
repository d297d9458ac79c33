import { NodeMarks } from './NodeMarks';
import { nodesOf, type WordFile } from './wordFile';

/**
 * Corrects the numbers of footnotes. The library counts those of each page from 1, and a raised reference twice.
 * Returns a function that shows the numbers in the rendered elements.
 */
export function numberFootnotes({ parts }: WordFile): (elements: readonly HTMLElement[]) => void {
  const marks = new NodeMarks<number>('dolva-footnote');
  const restarts = parts.some(({ _xmlDocument }) => _xmlDocument.querySelector('footnotePr > numRestart'));
  let count = 0;
  for (const part of parts) {
    for (const node of nodesOf(part)) {
      const reference = node.children?.find(({ type }) => type.endsWith('noteReference'));
      if (!reference) continue;
      delete node.verticalAlign;
      if (reference.type === 'footnoteReference' && !restarts) marks.add(node, ++count);
    }
  }
  return (elements) => {
    const numbered = new Set<Element>();
    for (const [reference, number] of marks.take(elements)) {
      const sign = reference.querySelector('sup');
      const notes = reference.closest('section')?.querySelector<HTMLOListElement>(':scope > ol');
      if (!sign || !notes) continue;
      sign.textContent = String(number);
      if (!numbered.has(notes)) notes.start = number;
      numbered.add(notes);
    }
    for (const notes of elements.flatMap((element) => [...element.querySelectorAll('ol')])) {
      // A selected part of the list must keep its numbers.
      for (const [at, note] of notes.querySelectorAll('li').entries()) note.value = notes.start + at;
    }
  };
}
