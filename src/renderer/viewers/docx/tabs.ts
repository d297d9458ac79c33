import { NodeMarks } from './NodeMarks';
import { lineageReader, nodesOf, type WordFile, type WordTab } from './wordFile';

/**
 * Tab stops are this far apart after the last one that a paragraph has itself, unless the document says
 * otherwise.
 */
const DEFAULT_DISTANCE = '36pt';
/** What the library draws for a tab. */
const TAB = '\u2003';
/** Class of the elements that `markTabs` finds. */
const TAB_CLASS = 'docx-tab';
/** Part of a text that is before its tab stop, for each alignment. */
const SHARE_BEFORE: Readonly<Record<string, number>> = { center: 0.5, right: 1, end: 1 };
/** Pixels per point. */
const PIXELS = 96 / 72;
/** Space in pixels that keeps a text from wrapping that ends at the margin. */
const SLACK = 0.5;
/** Matches a number up to its decimals, which are in line at a decimal tab stop. */
const BEFORE_DECIMALS = /^.*?\d(?=[.,]\d{1,2}(?!\d))/s;

interface TabStop {
  /** Distance in pixels from the margin. */
  readonly at: number;
  readonly align: string;
  readonly leader?: string | null;
}

const pixels = (length: string) => Number.parseFloat(length) * PIXELS;

/**
 * Reads the tab stops of all paragraphs. Returns a function that finds those of the rendered elements, and
 * then places the tabs of each page that has been laid out.
 */
export function readTabStops(file: WordFile) {
  const marks = new NodeMarks<readonly TabStop[]>('dolva-tabs');
  const lineageOf = lineageReader(file.stylesPart?.styles);
  for (const node of file.parts.flatMap((part) => [...nodesOf(part)])) {
    if (node.type !== 'paragraph') continue;
    const inherited = lineageOf(node.styleName).map(({ paragraphProps }) => paragraphProps?.tabs);
    const stops = [...inherited, node.tabs].reduce<readonly WordTab[]>(merged, []);
    if (stops.length > 0)
      marks.add(
        node,
        stops.map(({ position, style, leader }) => ({ at: pixels(position), align: style, leader })),
      );
  }
  const distance =
    pixels(file.settingsPart?.settings.defaultTabStop ?? DEFAULT_DISTANCE) || pixels(DEFAULT_DISTANCE);
  return (elements: readonly HTMLElement[]) => {
    const stops = new Map(marks.take(elements));
    markTabs(elements);
    return (page: HTMLElement) => placeTabs(page, stops, distance);
  };
}

/** Adds tab stops to inherited ones, or removes these. */
function merged(inherited: readonly WordTab[], own: readonly WordTab[] = []): readonly WordTab[] {
  if (own.length === 0) return inherited;
  const stops = new Map([...inherited, ...own].map((stop) => [stop.position, stop]));
  return [...stops.values()].filter(({ style }) => style !== 'clear' && style !== 'bar');
}

/** Marks the tabs in rendered elements, and lets copied text contain them. */
function markTabs(elements: readonly HTMLElement[]): void {
  for (const span of elements.flatMap((element) => [
    ...element.querySelectorAll('span > span, sup > span, sub > span'),
  ])) {
    if (span.textContent !== TAB || span.childElementCount > 0) continue;
    span.className = TAB_CLASS;
    span.textContent = '\t';
  }
}

/**
 * Measures all texts before it moves any, because each measurement after a change would lay out the page
 * again.
 */
function placeTabs(
  page: HTMLElement,
  stopsOf: ReadonlyMap<Element, readonly TabStop[]>,
  distance: number,
): void {
  const tabs = [...page.querySelectorAll<HTMLElement>(`.${TAB_CLASS}`)];
  for (const tab of tabs) tab.style.width = '';
  const scale = page.getBoundingClientRect().width / page.offsetWidth;
  const paragraphs = new Set(tabs.map((tab) => tab.closest('p')));
  let lines = [...paragraphs].flatMap((paragraph) => (paragraph ? linesOf(paragraph) : []));
  while (lines.length > 0) {
    const placed = lines.map((line) => widthsOf(line, stopsOf, distance, scale));
    for (const [tab, width, leader] of placed.flat()) {
      tab.style.width = `${width}px`;
      if (leader && leader !== 'none') tab.dataset.leader = leader;
    }
    lines = lines.map((line, at) => line.slice(placed[at]?.length)).filter((line) => line.length > 0);
  }
}

/**
 * Returns the width in pixels of each tab of a line, up to a text that wraps. Where that text ends is known only when
 * the tabs before it have their widths.
 */
function widthsOf(
  line: readonly TabbedContent[],
  stopsOf: ReadonlyMap<Element, readonly TabStop[]>,
  distance: number,
  scale: number,
): readonly PlacedTab[] {
  const paragraph = line[0]?.tab.closest('p');
  if (!paragraph) return [];
  const own = stopsOf.get(paragraph) ?? [];
  const style = getComputedStyle(paragraph);
  const indent = Number.parseFloat(style.marginLeft);
  const isHanging = Number.parseFloat(style.textIndent) < 0;
  const stops = [...own, ...(isHanging ? [{ at: indent, align: 'left' }] : [])].sort((a, b) => a.at - b.at);
  const last = Math.max(0, ...stops.map(({ at }) => at));
  /** Returns the first tab stop after a position. */
  const stopAfter = (x: number): TabStop =>
    stops.find(({ at }) => at > x + 1) ?? {
      at: (Math.floor((Math.max(x, last) + 1) / distance) + 1) * distance,
      align: 'left',
    };
  const margin = paragraph.getBoundingClientRect().left / scale - indent;
  const edge = indent + paragraph.offsetWidth;
  // What is before the first tab of a line stays where it is.
  let x = (line[0]?.tab.getBoundingClientRect().left ?? 0) / scale - margin;
  const placed: PlacedTab[] = [];
  for (const { tab, content } of line) {
    if (placed.length > 0 && x > edge) break;
    const { at, align, leader } = stopAfter(x);
    const width = widthOf(content) / scale;
    const before =
      align === 'decimal' ? widthBeforeDecimals(content) / scale : width * (SHARE_BEFORE[align] ?? 0);
    // A text that begins beyond the right edge would be on a new line, as would a number whose decimals end there.
    const start = before > 0 ? Math.min(at - before, edge - width) : Math.min(at, edge);
    const space = Math.max(0, start - x - SLACK);
    x += space + width;
    placed.push([tab, space, leader]);
  }
  return placed;
}

type PlacedTab = readonly [tab: HTMLElement, width: number, leader?: string | null];

/** Tab with what follows it, up to the next one or the end of the line. */
interface TabbedContent {
  readonly tab: HTMLElement;
  readonly content: Node[];
}

/** Returns the tabs of a paragraph for each line that the document itself begins. */
function linesOf(paragraph: HTMLElement): readonly (readonly TabbedContent[])[] {
  const lines: TabbedContent[][] = [[]];
  for (const node of contentOf(paragraph)) {
    if (node instanceof HTMLBRElement) lines.push([]);
    else if (isTab(node)) lines.at(-1)?.push({ tab: node, content: [] });
    else lines.at(-1)?.at(-1)?.content.push(node);
  }
  return lines;
}

const isTab = (node: Node): node is HTMLElement =>
  node instanceof HTMLElement && node.classList.contains(TAB_CLASS);

/** Returns texts, tabs, pictures, shapes and line breaks, in the order of the text. */
function* contentOf(parent: Node): Generator<Node> {
  for (const node of parent.childNodes) {
    const isWhole = !(node instanceof Element) || node.matches(`br, img, .docx-shape, .${TAB_CLASS}`);
    if (isWhole) yield node;
    else yield* contentOf(node);
  }
}

/** Returns the width of a content, also if it is on several lines, or only of its first characters. */
function widthOf(content: readonly Node[], characters = Number.POSITIVE_INFINITY): number {
  const range = document.createRange();
  let left = characters;
  let width = 0;
  for (const node of content) {
    if (left <= 0) break;
    range.selectNode(node);
    if (node instanceof Text) {
      range.setEnd(node, Math.min(left, node.length));
      left -= node.length;
    }
    for (const rect of range.getClientRects()) width += rect.width;
  }
  return width;
}

function widthBeforeDecimals(content: readonly Node[]): number {
  const text = content.map(({ textContent }) => textContent).join('');
  return widthOf(content, BEFORE_DECIMALS.exec(text)?.[0].length);
}
