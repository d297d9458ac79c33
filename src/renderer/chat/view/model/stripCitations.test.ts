import { expect, test } from 'vitest';
import { stripCitations } from './stripCitations';

test.each([
  ['a mark and the gap before a stop', 'It is T30 \ue200cite\ue202turn0search1\ue201 .', 'It is T30.'],
  ['a mark that still streams in', 'It is T30 \ue200cite\ue202tu', 'It is T30 '],
  ['the older form', 'It is T30【cite】 turn0file2 【 here', 'It is T30 here'],
  ['other private characters', 'a\uf8ffb', 'ab'],
  ['runs of blanks', 'a  b\t\tc', 'a b c'],
  ['indentation stays', '1. a\n   - b\n\n    code', '1. a\n   - b\n\n    code'],
  ['code keeps blanks before a dot', 'Run `find . -name x` .', 'Run `find . -name x`.'],
  ['so do names that begin with one', 'Save it as .ifc , please', 'Save it as .ifc, please'],
  ['nothing', undefined, ''],
])('%s', (_name, text, clean) => {
  expect(stripCitations(text)).toBe(clean);
});
