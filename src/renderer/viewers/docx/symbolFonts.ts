/*
 * Word writes bullets, arrows and check boxes as codes of its own symbol fonts. Few computers have these
 * fonts, and any other font shows empty boxes. The tables below contain the same symbols as standard
 * characters.
 */

const DIGITS_IN_CIRCLES = '⓪①②③④⑤⑥⑦⑧⑨⑩⓿❶❷❸❹❺❻❼❽❾❿';

/**
 * Parts of the code table of each font: a first code, and the characters for this code and the ones after it.
 * A dot means that there is no such character.
 */
const FONTS: ReadonlyMap<string, readonly (readonly [first: number, signs: string])[]> = new Map([
  [
    'symbol',
    [
      [
        0x21,
        '!∀#∃%&∋()∗+,−./0123456789:;<=>?≅ΑΒΧΔΕΦΓΗΙϑΚΛΜΝΟΠΘΡΣΤΥςΩΞΨΖ[∴]⊥_‾αβχδεφγηιϕκλμνοπθρστυϖωξψζ{|}∼',
      ],
      [
        0xa0,
        '€ϒ′≤⁄∞ƒ♣♦♥♠↔←↑→↓°±″≥×∝∂•÷≠≡≈…⏐⎯↵ℵℑℜ℘⊗⊕∅∩∪⊃⊇⊄⊂⊆∈∉∠∇®©™∏√⋅¬∧∨⇔⇐⇑⇒⇓◊〈®©™∑⎛⎜⎝⎡⎢⎣⎧⎨⎩⎪.〉∫⌠⎮⌡⎞⎟⎠⎤⎥⎦⎫⎬⎭',
      ],
    ],
  ],
  [
    'wingdings',
    [
      [0x22, '✂✁'],
      [0x28, '☎✆✉'],
      [0x36, '⌛⌨'],
      [0x3f, '✍.✌...☜☞☝☟.☺.☹.☠'],
      [0x52, '☼.❄'],
      [0x6c, '●❍■□□❑❒⬧⧫◆❖⬥⌧.⌘'],
      [0x80, DIGITS_IN_CIRCLES],
      [0x9e, '·•.○..◉◎.▪◻.✦★✶.✴✹'],
      [0xd8, '➢......←→↑↓↖↗↙↘.➔......⇦⇨⇧⇩⬄⇳'],
      [0xfb, '✗✓☒☑'],
    ],
  ],
  [
    'wingdings 2',
    [
      [0x4f, '✗✓☒☑☒'],
      [0x97, '●'],
      [0xa2, '■□'],
    ],
  ],
  ['wingdings 3', [[0x70, '▲▼△▽◀▶◁▷◣◢◤◥◂▸▴▾']]],
]);

const SIGNS = new Map([...FONTS].map(([font, pieces]) => [font, signsByCode(pieces)]));

function signsByCode(
  pieces: readonly (readonly [first: number, signs: string])[],
): ReadonlyMap<number, string> {
  const codes = pieces.flatMap(([first, signs]) => [...signs].map((sign, at) => [first + at, sign] as const));
  return new Map(codes.filter(([code, sign]) => sign !== '.' || code === 0x2e));
}

/** Replaces the codes of a symbol font with standard characters. Unknown codes stay as they are. */
export function plainSigns(text: string, fontFamily: string): string {
  const [font = ''] = fontFamily.replaceAll(/["']/g, '').toLowerCase().split(',');
  const signs = SIGNS.get(font.trim());
  // The codes are either single bytes or in the private use area of Unicode.
  return signs
    ? text.replaceAll(/[!-\xff\uf021-\uf0ff]/g, (sign) => signs.get(sign.charCodeAt(0) & 0xff) ?? sign)
    : text;
}

/**
 * Replaces the codes of symbol fonts in the bullets of a style sheet, where each rule also names the font.
 */
export const plainBullets = (css: string): string =>
  css.replaceAll(/\{[^{}]*\}/g, (rule) => {
    const [, font = ''] = /font-family:([^;]*)/.exec(rule) ?? [];
    return rule.replace(/(content: ")([^"\\]*)/, (_, start, text) => start + plainSigns(text, font));
  });
