import { expect, test } from 'vitest';
import { correctFormats } from './formats';

test('a font that the computer lacks is replaced by one of the same family', () => {
  const fonts = [
    { name: 'Verdana', family: 'swiss' },
    { name: 'Aptos', family: 'roman' },
    { name: 'Consolas', family: 'modern' },
    { name: 'Garamond', family: 'roman' },
  ];
  const theme = { fontScheme: { majorFont: undefined, minorFont: { latinTypeface: 'Aptos' } } };
  const texts = ["Verdana, 'Times New Roman'", 'Consolas', 'Garamond', 'var(--docx-minorHAnsi-font)'].map(
    (family) => ({ type: 'run', cssStyle: { 'font-family': family } }),
  );
  const part = { _xmlDocument: {} as XMLDocument, parseXml() {}, notes: texts };
  correctFormats({
    parts: [part],
    themePart: { theme },
    fontTablePart: { fonts },
  });
  expect(theme.fontScheme.minorFont.latinTypeface).toBe('Aptos, Arial');
  expect(texts.map(({ cssStyle }) => cssStyle['font-family'])).toEqual([
    "Verdana, Arial, 'Times New Roman'",
    'Consolas, Courier New',
    'Garamond',
    'var(--docx-minorHAnsi-font)',
  ]);
});
