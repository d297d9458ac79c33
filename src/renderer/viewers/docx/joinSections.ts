import { NodeMarks } from './NodeMarks';
import type { WordFile, WordNode, WordSection } from './wordFile';

/**
 * Finds the sections that continue on the page of the section before, for example with more columns. The
 * library begins a new page for each section. Returns a function that joins the rendered pages.
 */
export function joinSections({ parts }: WordFile): (elements: readonly HTMLElement[]) => void {
  const marks = new NodeMarks<object>('dolva-continued');
  for (const { body } of parts) {
    let first: WordNode | undefined;
    let before: WordSection | undefined;
    for (const [at, node] of (body?.children ?? []).entries()) {
      first ??= node;
      const section = node.sectionProps ?? (at + 1 === body?.children?.length ? body.props : undefined);
      if (!section) continue;
      if (before && section.type === 'continuous' && haveSameSize(before, section)) marks.add(first, {});
      before = section;
      first = undefined;
    }
  }
  return (elements) => {
    // A heading that begins a new page can already be at the top of one.
    for (const content of elements.flatMap((element) => [
      ...element.querySelectorAll('section > article:empty'),
    ])) {
      joinWithPageBefore(content.closest('section')?.nextElementSibling ?? null);
    }
    const joined = new Set<object>();
    for (const [start, section] of marks.take(elements)) {
      // A paragraph that contains a page break is rendered twice, and only its beginning continues a page.
      if (!joined.has(section)) joinWithPageBefore(start.closest('section'));
      joined.add(section);
    }
  };
}

const haveSameSize = ({ pageSize: a }: WordSection, { pageSize: b }: WordSection) =>
  a?.width === b?.width && a?.height === b?.height;

function joinWithPageBefore(page: Element | null): void {
  const before = page?.previousElementSibling;
  const notes = page?.querySelector(':scope > ol');
  const last = [...(before?.querySelectorAll(':scope > article') ?? [])].at(-1);
  // The library counts the notes of each page from 1.
  if (!page || !last || (notes && before?.querySelector(':scope > ol'))) return;
  last.after(...page.querySelectorAll(':scope > article'), ...(notes ? [notes] : []));
  page.remove();
}
