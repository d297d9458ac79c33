/*
 * Word writes bullets, arrows and check boxes as codes of its own symbol fonts. Few machines have those, and
 * every other font shows empty boxes; these are the same signs as any font knows them. A dot has none.
 */

const DIGITS_IN_CIRCLES = '⓪①②③④⑤⑥⑦⑧⑨⑩⓿❶❷❸❹❺❻❼❽❾❿';

/** Each font with pieces of its table: the code of a first sign, and that with those that follow. */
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

/** A text of a symbol font in signs of any font; what isn't known stays as it is. */
export function plainSigns(text: string, fontFamily: string): string {
  const [font = ''] = fontFamily.replaceAll(/["']/g, '').toLowerCase().split(',');
  const signs = SIGNS.get(font.trim());
  // The codes stand either alone or in an area that is kept free for private use.
  return signs
    ? text.replaceAll(/[!-\xff\uf021-\uf0ff]/g, (sign) => signs.get(sign.charCodeAt(0) & 0xff) ?? sign)
    : text;
}

/** In the bullets of a style sheet, which stand beside their font. */
export const plainBullets = (css: string): string =>
  css.replaceAll(/\{[^{}]*\}/g, (rule) => {
    const [, font = ''] = /font-family:([^;]*)/.exec(rule) ?? [];
    return rule.replace(/(content: ")([^"\\]*)/, (_, start, text) => start + plainSigns(text, font));
  });
