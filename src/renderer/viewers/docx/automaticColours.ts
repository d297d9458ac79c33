import type { WordFile, WordNode } from './wordFile';

/** Highest brightness of a background, from 0 to 255, on which Word writes in white. */
const DARK = 61;

/**
 * Makes text without a colour of its own white on dark backgrounds, as Word does. The library draws it black, which
 * is invisible on a black cell.
 */
export function correctAutomaticColours({ parts, stylesPart, settingsPart }: WordFile): void {
  // The library also writes this black into the style of all paragraphs, which would hide the white of their cell.
  for (const { basedOn, styles } of stylesPart?.styles ?? []) {
    for (const { values } of styles) if (!basedOn && values.color === 'black') delete values.color;
  }
  const hasPageColour = settingsPart?._xmlDocument.querySelector('displayBackgroundShape');
  for (const { body, rootElement, notes = [] } of parts) {
    if (body && !hasPageColour) body.cssStyle = {};
    for (const node of [body, rootElement, ...notes]) if (node) correctColour(node, false);
  }
}

function correctColour({ cssStyle: css, children = [] }: WordNode, isOnDark: boolean): void {
  const isDark = isDarkColour(css?.['background-color']) ?? isOnDark;
  if (css) {
    // Elements inherit the colour of the cell around them.
    if (isDark !== isOnDark) css.color ??= isDark ? 'white' : 'black';
    if (isDark && css.color === 'black') css.color = 'white';
  }
  for (const child of children) correctColour(child, isDark);
}

/** Returns null if an element has the background of the element around it. */
function isDarkColour(colour = 'inherit'): boolean | null {
  if (/^(inherit|transparent|none)$/.test(colour)) return null;
  const [, ...parts] = /^#(..)(..)(..)$/.exec(colour) ?? [];
  const [red = 255, green = 255, blue = 255] = parts.map((part) => Number.parseInt(part, 16));
  return colour === 'black' || 0.299 * red + 0.587 * green + 0.114 * blue < DARK;
}
