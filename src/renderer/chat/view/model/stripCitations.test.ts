import { expect, test } from 'vitest';
import { stripCitations } from './stripCitations';

test.each([
  ['a mark and the space before a full stop', 'It is T30 \ue200cite\ue202turn0search1\ue201 .', 'It is T30.'],
  ['a mark that is still being streamed', 'It is T30 \ue200cite\ue202tu', 'It is T30'],
  ['the older format', 'It is T30【cite】 turn0file2 【 here', 'It is T30 here'],
  ['other private characters', 'a\uf8ffb', 'ab'],
  ['a mark before a line break', 'One \ue200cite\ue202turn0\ue201  \nTwo', 'One  \nTwo'],
  [
    'other text is unchanged',
    'a  b\ue000\n\n\tfind . -name .ifc , x  \ny',
    'a  b\n\n\tfind . -name .ifc , x  \ny',
  ],
  [
    'code is unchanged',
    'See `a \ue0b0  b` \ue000.\n```\n\ue0b0  x\n```\nc\ue000',
    'See `a \ue0b0  b`.\n```\n\ue0b0  x\n```\nc',
  ],
  ['an empty text', undefined, ''],
])('%s', (_name, text, clean) => {
  expect(stripCitations(text)).toBe(clean);
});
