/** Start of the names that embedded fonts get. */
const OWN_FONT = 'Word document ';

/**
 * Keeps what a Word document styles within its own pane. The library writes colours, names and fonts of the
 * file into style sheets without checking them, so they can contain any CSS, and style sheets apply to the
 * whole page: a file could hide the command in an approval card, or cover the window with its button.
 */
export function confineStyles(nodes: readonly Node[]): void {
  const elements = nodes.filter((node) => node instanceof HTMLElement);
  const sheets = elements
    .filter((element) => element instanceof HTMLStyleElement)
    .map((element) => ({ element, ...readRules(element.textContent) }));
  const embedded = new Set(sheets.flatMap(({ fonts }) => fonts.map(familyOf)));
  for (const { element, fonts, rules } of sheets) {
    for (const { style } of rules) renameEmbedded(style, embedded);
    const faces = fonts.map((font) => {
      const rest = ['src', 'font-weight', 'font-style']
        .map((name) => [name, font.style.getPropertyValue(name)])
        .filter(([, value]) => value);
      const all = [['font-family', ownName(familyOf(font))], ...rest];
      return `@font-face { ${all.map((pair) => pair.join(': ')).join('; ')} }`;
    });
    const texts = rules.map((rule) => rule.cssText);
    // Without a selector, the scope is the parent of the style sheet, which is the pane of this document.
    element.textContent = [...faces, '@scope {', ...texts, '}'].join('\n');
  }
  for (const element of elements) {
    // The page finds labels and menus by their ids, and a bookmark can have any name.
    for (const named of element.querySelectorAll('[id]')) named.removeAttribute('id');
    if (embedded.size === 0) continue;
    for (const run of element.querySelectorAll<HTMLElement>('[style*="font-family"]')) {
      renameEmbedded(run.style, embedded);
    }
  }
}

/** Returns the fonts and the plain rules of a style sheet. A document needs no others. */
function readRules(css: string) {
  const sheet = new CSSStyleSheet();
  sheet.replaceSync(css);
  const all = [...sheet.cssRules];
  return {
    fonts: all.filter((rule) => rule instanceof CSSFontFaceRule),
    rules: all
      .filter((rule) => rule instanceof CSSStyleRule)
      // Both selectors match the element that keeps the document in its pane.
      .filter(({ selectorText, cssRules }) => cssRules.length === 0 && !/:scope|&/i.test(selectorText)),
  };
}

const familyOf = ({ style }: CSSFontFaceRule) => plainName(style.getPropertyValue('font-family'));

const plainName = (family: string) =>
  family
    .replaceAll(/["'\\]/g, '')
    .trim()
    .toLowerCase();

const ownName = (family: string) => `"${OWN_FONT}${family}"`;

/**
 * Refers to embedded fonts by their new names. Fonts apply to the whole page as well: under its own name, an
 * embedded Arial would replace the one of floor plans.
 */
function renameEmbedded(style: CSSStyleDeclaration, embedded: ReadonlySet<string>): void {
  const names = [...style].filter((name) => name === 'font-family' || /^--docx-.*-font$/.test(name));
  for (const name of names) {
    const families = style.getPropertyValue(name).split(',');
    if (!families.some((family) => embedded.has(plainName(family)))) continue;
    const renamed = families.map((family) =>
      embedded.has(plainName(family)) ? ownName(plainName(family)) : family,
    );
    style.setProperty(name, renamed.join(','));
  }
}
