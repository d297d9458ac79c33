import {
  lineageReader,
  nodesOf,
  type WordFile,
  type WordFormat,
  type WordNode,
  type WordStyle,
} from './wordFile';
import { attributeOf, isSet, valOf } from './xml';

/** Height of a single line in most fonts, as a multiple of the font size. */
const SINGLE = 1.2;
/** Usual font size in points, for which documents choose the minimum height of their lines. */
const TEXT_SIZE = 11;

/** Highest brightness of a background, from 0 to 255, on which Word writes in white. */
const DARK = 61;

/** Fonts that replace those that this computer lacks, keyed by Word's name of their family. */
const SUBSTITUTES: Readonly<Record<string, string>> = { swiss: 'Arial', modern: 'Courier New' };
/** Word's default fonts, whose family other programs state wrongly or not at all. */
const DEFAULT_FONT = /^(Aptos|Calibri)/;

/**
 * Corrects fonts, colours and line heights. The library writes the format of a style for each text in it. Here, the texts
 * inherit it from their paragraph, table and document as in Word, so that list numbers have it as well, and a
 * text in the default style has the font of this style.
 */
export function correctFormats({
  parts,
  stylesPart,
  themePart,
  fontTablePart,
  settingsPart,
}: WordFile): void {
  const families = new Map(fontTablePart?.fonts.map(({ name, family }) => [name, family]));
  /** Adds a substitute after the first font of a list, because the others are for Asian letters. */
  const withSubstitute = (fonts: string) => {
    const [first = '', name = ''] = /^['"]?([^,'"]+)['"]?/.exec(fonts) ?? [];
    const family = DEFAULT_FONT.test(name) ? 'swiss' : families.get(name);
    const substitute = SUBSTITUTES[family ?? ''];
    return substitute ? `${first}, ${substitute}${fonts.slice(first.length)}` : fonts;
  };
  const { majorFont, minorFont } = themePart?.theme?.fontScheme ?? {};
  for (const font of [majorFont, minorFont]) {
    if (font?.latinTypeface) font.latinTypeface = withSubstitute(font.latinTypeface);
  }
  const styles = stylesPart?.styles ?? [];
  const lineageOf = lineageReader(styles);
  // The library completes each style once, so those on which it is based must be complete before.
  styles.sort((a, b) => lineageOf(a.id).length - lineageOf(b.id).length);
  for (const style of styles) if (style.target !== 'span') inheritFormats(style);
  const formats = styles.flatMap((style) => style.styles.map(({ values }) => values));
  const nodes = parts.flatMap((part) => [...nodesOf(part)]);
  const hasPageColour = settingsPart?._xmlDocument.querySelector('displayBackgroundShape');
  for (const node of nodes) {
    if (node.type === 'document' && !hasPageColour) node.cssStyle = {};
    if (node.type === 'paragraph') takeCommonFormat(node);
    correctColour(node);
  }
  for (const css of [...formats, ...nodes.map(({ cssStyle }) => cssStyle)]) {
    const { 'line-height': height, 'font-family': fonts } = css ?? {};
    if (css && height) css['line-height'] = correctedHeight(height);
    if (css && fonts) css['font-family'] = withSubstitute(fonts);
    // The library writes this for "automatic", which is white on dark backgrounds.
    if (css?.color === 'black') css.color = 'light-dark(black, white)';
  }
}

/** Lets paragraphs and tables have the format that a style has for the texts in them. */
function inheritFormats(style: WordStyle): void {
  const formats = new Map<string | null, WordFormat['values']>();
  for (const { target, values } of style.styles) {
    const own = target?.replace(/ ?span$/, '') || style.target;
    formats.set(own, { ...formats.get(own), ...values });
  }
  style.styles = [...formats].map(([target, values]) => ({ target, values }));
  style.linked = null;
}

/** Makes texts without a colour of their own readable on their background, as Word does. */
function correctColour({ type, cssStyle: css }: WordNode): void {
  const background = css?.['background-color'] ?? 'none';
  if (!css || /^(none|inherit|transparent)$/.test(background)) return;
  const [, ...parts] = /^#(..)(..)(..)$/.exec(background) ?? [];
  const [red = 255, green = 255, blue = 255] = parts.map((part) => Number.parseInt(part, 16));
  const isDark = background === 'black' || 0.299 * red + 0.587 * green + 0.114 * blue < DARK;
  // A text can be marked in a light colour within a dark cell.
  if (!isDark && type !== 'run') return;
  css['color-scheme'] = isDark ? 'dark' : 'light';
  css.color ??= 'black';
}

/** Gives a paragraph the format that all its texts have, for its number and the height of its lines. */
function takeCommonFormat(paragraph: WordNode): void {
  const { children = [], runProps } = paragraph;
  const texts = children.flatMap((child) => (child.type === 'hyperlink' ? (child.children ?? []) : child));
  const formats = texts.filter(({ type }) => type === 'run').map(({ cssStyle }) => cssStyle ?? {});
  // An empty paragraph is as high as its mark.
  if (formats.length === 0) formats.push({ 'font-size': runProps?.fontSize });
  for (const name of ['font-size', 'font-family', 'font-weight', 'font-style', 'color']) {
    const [value, ...others] = new Set(formats.map((format) => format[name]));
    if (value && others.length === 0) paragraph.cssStyle = { ...paragraph.cssStyle, [name]: value };
  }
}

/** Properties of paragraphs without space between them. Lists that were copied from web pages have the second one. */
const CLOSE = 'pPr > contextualSpacing, numPr ~ spacing[*|beforeAutospacing="1"]';

/** Leaves out the space between paragraphs of the same style where their format asks for it, as in lists. */
export function closeParagraphs(root: Element, { stylesPart }: WordFile): boolean {
  const styles = new Set<string | null>();
  for (const style of stylesPart?._xmlDocument.querySelectorAll('style') ?? []) {
    const mark = style.querySelector(CLOSE);
    const isClose = mark ? isSet(mark) : styles.has(valOf(style.querySelector('basedOn')));
    if (isClose) styles.add(attributeOf(style, 'styleId'));
  }
  const styleOf = new Map<Element | null, string | null>();
  for (const style of root.querySelectorAll('pPr > pStyle')) styleOf.set(style.closest('p'), valOf(style));
  const paragraphs = new Set(
    [...styleOf].flatMap(([paragraph, style]) => (styles.has(style) ? paragraph : [])),
  );
  for (const mark of root.querySelectorAll(CLOSE)) {
    if (isSet(mark)) paragraphs.add(mark.closest('p'));
    else paragraphs.delete(mark.closest('p'));
  }
  for (const paragraph of paragraphs) {
    const spacing = root.ownerDocument.createElementNS(root.namespaceURI, 'spacing');
    const { previousElementSibling: before, nextElementSibling: after } = paragraph ?? {};
    for (const [side, other] of Object.entries({ before, after })) {
      const isSame = other?.localName === 'p' && styleOf.get(other) === styleOf.get(paragraph);
      if (isSame) spacing.setAttribute(side, '0');
    }
    paragraph?.querySelector('pPr')?.append(spacing);
  }
  return paragraphs.size > 0;
}

/**
 * The library takes the font size for the height of a single line, and adds it to the minimum height where a
 * document states one.
 */
function correctedHeight(height: string): string {
  const [, minimum] = /^calc\(100% \+ (.+)pt\)$/.exec(height) ?? [];
  // A plain number also fits the larger letters of a heading.
  if (minimum) return String(Math.max(SINGLE, Number(minimum) / TEXT_SIZE));
  if (Number(height) === 1) return 'normal';
  return /^[\d.]+$/.test(height) ? String(SINGLE * Number(height)) : height;
}
