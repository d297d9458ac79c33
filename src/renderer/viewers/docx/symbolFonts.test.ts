import { expect, test } from 'vitest';
import { plainBullets, plainSigns } from './symbolFonts';

test.each([
  ['Symbol', '\uf0b7 \uf061\uf0a3\uf062', '• α≤β'],
  ['Wingdings', '\uf0a7\uf0fc\uf0d8\uf0fe\uf080\uf095', '▪✓➢☑⓪❿'],
  // Older files store the codes as letters, which other fonts draw as such.
  ['"Wingdings", serif', '§ü', '▪✓'],
  ['Wingdings 2', 'P\uf0a3', '✓□'],
  ['Arial', '§ü\uf0b7', '§ü\uf0b7'],
])('symbols of %s are replaced with standard characters', (font, text, shown) => {
  expect(plainSigns(text, font)).toBe(shown);
});

test('bullets in the styles of a list are only replaced in rules with a symbol font', () => {
  const rule = (font: string) =>
    `p.item:before {\r\n  content: "\uf0a7\\9";\r\n  font-family: ${font};\r\n}\r\n`;
  expect(plainBullets(rule('Wingdings') + rule('Arial'))).toBe(
    rule('Wingdings').replace('\uf0a7', '▪') + rule('Arial'),
  );
});
