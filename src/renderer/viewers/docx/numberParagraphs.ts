import { type List, type ListLevel, ListNumbers } from './ListNumbers';
import { NodeMarks } from './NodeMarks';
import {
  lineageReader,
  type Numbering,
  nodesOf,
  type WordFile,
  type WordNode,
  type WordStyle,
} from './wordFile';
import { attributeOf, isSet, valOf } from './xml';

/** Maximum number of levels of a list. */
const LEVELS = 9;

/**
 * Some lists only name a list style, and the library doesn't look for their levels there. This lets them use the
 * levels of the style directly. Returns whether anything had to be changed.
 */
export function completeLists(root: Element): boolean {
  const idsOf = (link: string) =>
    [...root.querySelectorAll(`abstractNum > ${link}`)].map(
      (element) =>
        [
          valOf(element),
          element.parentElement && attributeOf(element.parentElement, 'abstractNumId'),
        ] as const,
    );
  const sources = new Map(idsOf('styleLink'));
  const linked = new Map(idsOf('numStyleLink').map(([style, id]) => [id, sources.get(style)]));
  let isChanged = false;
  for (const { attributes } of root.querySelectorAll('num > abstractNumId')) {
    const value = [...attributes].find(({ localName }) => localName === 'val');
    const source = value && linked.get(value.value);
    if (!source) continue;
    value.value = source;
    isChanged = true;
  }
  return isChanged;
}

/**
 * Counts all numbered paragraphs. The library counts each list separately, which gives wrong numbers. Returns a
 * function that shows the numbers in the rendered elements.
 */
export function numberParagraphs(file: WordFile): (elements: readonly HTMLElement[]) => void {
  const root = file.parts.find(({ _xmlDocument }) => _xmlDocument.documentElement.localName === 'numbering');
  const lists = root ? readLists(root._xmlDocument.documentElement) : new Map<string, List>();
  const numberingOf = numberingReader(file.stylesPart?.styles ?? [], lists);
  const marks = new NodeMarks<NumberText>('dolva-number');
  for (const part of file.parts) {
    const numbers = new ListNumbers(lists);
    for (const node of nodesOf(part)) {
      const { id, level = 0 } = (node.type === 'paragraph' && numberingOf(node)) || {};
      if (id === undefined) continue;
      node.numbering = { id, level };
      const text = numbers.next(id, level);
      if (text !== null) marks.add(node, { text });
    }
  }
  return (elements) => showNumbers(marks.take(elements));
}

/** Number of a paragraph. Elements that share this object are parts of the same paragraph. */
interface NumberText {
  readonly text: string;
}

function showNumbers(paragraphs: readonly (readonly [HTMLElement, NumberText])[]): void {
  /** Numbered paragraphs of the text. One that continues on the next page has become two elements. */
  const shown = new Map<NumberText, HTMLElement>();
  for (const [paragraph, number] of paragraphs) {
    const first = paragraph.closest('article') ? shown.get(number) : undefined;
    if (first?.textContent) {
      paragraph.dataset.number = '';
      continue;
    }
    if (first) first.dataset.number = '';
    shown.set(number, paragraph);
    paragraph.dataset.number = number.text && `${number.text}\t`;
  }
}

/** Tells the style sheet how much room the numbers and bullets of lists have, before the page is laid out. */
export function indentNumbers(page: HTMLElement): void {
  const paragraphs = [...page.querySelectorAll<HTMLElement>('p[class*="docx-num-"]')];
  const indents = paragraphs.map((paragraph) => getComputedStyle(paragraph).textIndent);
  for (const [at, paragraph] of paragraphs.entries()) {
    const [, hanging] = /^-(.*px)$/.exec(indents[at] ?? '') ?? [];
    if (hanging) paragraph.style.setProperty('--docx-hanging', hanging);
  }
}

/** Returns a function that finds the list and level of a paragraph, also if only its style names them. */
function numberingReader(styles: readonly WordStyle[], lists: ReadonlyMap<string, List>) {
  const lineageOf = lineageReader(styles);
  return ({ numbering: own, styleName }: WordNode): Numbering => {
    const ofStyle = lineageOf(styleName).reduce<Numbering>((inherited, { id: style, paragraphProps }) => {
      const { id = inherited.id, level = inherited.level ?? 0 } = paragraphProps?.numbering ?? {};
      const levelOfStyle = lists.get(id ?? '')?.levels.findIndex((entry) => entry?.style === style) ?? -1;
      return { id, level: levelOfStyle < 0 ? level : levelOfStyle };
    }, {});
    return { id: own?.id ?? ofStyle.id, level: own?.level ?? ofStyle.level };
  };
}

function readLists(root: Element): ReadonlyMap<string, List> {
  const definitions = new Map(
    [...root.querySelectorAll(':scope > abstractNum')].map((definition) => [
      attributeOf(definition, 'abstractNumId'),
      readLevels(definition),
    ]),
  );
  return new Map(
    [...root.querySelectorAll(':scope > num')].map((list) => {
      const definition = valOf(list.querySelector('abstractNumId')) ?? '';
      const levels = [...(definitions.get(definition) ?? [])];
      const restarts = new Set<number>();
      for (const change of list.querySelectorAll(':scope > lvlOverride')) {
        const at = Number(attributeOf(change, 'ilvl'));
        const level = readLevels(change)[at] ?? levels[at];
        const start = valOf(change.querySelector(':scope > startOverride'));
        if (start) restarts.add(at);
        if (level) levels[at] = start ? { ...level, start: Number(start) } : level;
      }
      return [attributeOf(list, 'numId') ?? '', { definition, levels, restarts }];
    }),
  );
}

function readLevels(parent: Element): readonly (ListLevel | undefined)[] {
  const levels: ListLevel[] = [];
  for (const level of parent.querySelectorAll(':scope > lvl')) {
    const value = (name: string) => valOf(level.querySelector(`:scope > ${name}`));
    const restart = value('lvlRestart');
    const at = Number(attributeOf(level, 'ilvl'));
    if (!(at < LEVELS)) continue;
    levels[at] = {
      start: Number(value('start') ?? 0),
      format: value('numFmt') ?? 'decimal',
      text: value('lvlText') ?? '',
      isLegal: isSet(level.querySelector(':scope > isLgl')),
      restartsAfter: restart === null ? null : Number(restart),
      style: value('pStyle'),
    };
  }
  return levels;
}
