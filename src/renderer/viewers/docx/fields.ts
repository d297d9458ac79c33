import { attributeOf, isSet, valOf } from './xml';

/** Font that marks the numbers that `showPageNumbers` writes. The library keeps the fonts of symbols. */
const PAGE_FONT = 'dolva-page-number';
const COUNT_FONT = 'dolva-page-count';

/**
 * Writes the tick or the chosen entry of an older form field into the text. Files contain them only as data
 * of the field.
 */
export function showChoice(field: Element): void {
  const start = field.closest('r');
  if (!start || resultOf(start).texts.some(({ textContent }) => textContent)) return;
  const part = (name: string) => field.querySelector(`:scope > ${name}`);
  const chosen = part('checked') ?? part('result') ?? part('default');
  const entries = field.querySelectorAll(':scope > listEntry');
  const text =
    field.localName === 'ddList' ? valOf(entries[Number(valOf(chosen))]) : isSet(chosen) ? '☒' : '☐';
  if (text) start.before(runLike(start, 't', text));
}

/**
 * Removes the fields of a paragraph that are part of the instruction of another one, as in `{ = { NUMPAGES } - 1 }`.
 * The library would show their results as well.
 */
export function removeInnerFields(paragraph: Element): void {
  /** For each open field, whether its instruction continues. */
  const instructions: boolean[] = [];
  for (const run of paragraph.querySelectorAll(':scope > r')) {
    const types = [...run.querySelectorAll(':scope > fldChar')].map((mark) =>
      attributeOf(mark, 'fldCharType'),
    );
    if (types.includes('begin')) instructions.push(true);
    const isInner = instructions.slice(0, -1).includes(true);
    if (types.includes('separate')) instructions.splice(-1, 1, false);
    if (types.includes('end')) instructions.pop();
    if (isInner) run.remove();
  }
}

/**
 * Marks the number in a field such as `PAGE`, so that `showPageNumbers` can write the one of the shown page.
 */
export function markPageNumber(field: Element): void {
  const isSimple = field.localName === 'fldSimple';
  const instruction = isSimple ? attributeOf(field, 'instr') : field.textContent;
  const [name] = /^\s*(PAGE|NUMPAGES)\b/i.exec(instruction ?? '') ?? [];
  const start = isSimple ? field.querySelector(':scope > r') : field.closest('r');
  if (!name || !start) return;
  const { texts, end } = resultOf(start);
  if (!isSimple && !end) return;
  const number = runLike(texts[0]?.closest('r') ?? start, 'sym');
  number.lastElementChild?.setAttribute('font', /NUM/i.test(name) ? COUNT_FONT : PAGE_FONT);
  number.lastElementChild?.setAttribute('char', '23');
  (end ?? start).after(number);
  for (const text of texts) text.remove();
}

/** Writes the numbers of pages as they are shown, which isn't always where Word breaks them. */
export function showPageNumbers(page: Element, number: number, count: number): void {
  for (const [font, value] of [
    [PAGE_FONT, number],
    [COUNT_FONT, count],
  ] as const) {
    for (const sign of page.querySelectorAll(`[style*="${font}"]`)) sign.replaceWith(String(value));
  }
}

/** Returns the texts between a run of a field and its end, and the run that ends it. */
function resultOf(start: Element): { readonly texts: readonly Element[]; readonly end: Element | null } {
  const texts: Element[] = [];
  for (let run: Element | null = start; run; run = run.nextElementSibling) {
    texts.push(...run.querySelectorAll(':scope > t'));
    const marks = [...run.querySelectorAll(':scope > fldChar')];
    if (marks.some((mark) => attributeOf(mark, 'fldCharType') === 'end')) return { texts, end: run };
  }
  return { texts, end: null };
}

/** Returns a new run in the format of another one. */
function runLike(run: Element, name: string, text = ''): Element {
  const created = run.cloneNode() as Element;
  const content = run.ownerDocument.createElementNS(run.namespaceURI, name);
  content.textContent = text;
  const format = run.querySelector(':scope > rPr');
  created.append(...(format ? [format.cloneNode(true)] : []), content);
  return created;
}
