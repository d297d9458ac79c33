import { expect, test } from 'vitest';
import { type List, type ListLevel, ListNumbers } from './ListNumbers';

const level = (format: string, text: string, more: Partial<ListLevel> = {}): ListLevel => ({
  start: 1,
  format,
  text,
  isLegal: false,
  restartsAfter: null,
  style: null,
  ...more,
});

const CLAUSES = [
  level('upperLetter', '%1.'),
  level('decimal', '%1.%2'),
  level('lowerRoman', '%2 (%3)', { restartsAfter: 1 }),
  level('decimal', '%1.%2.%4', { isLegal: true }),
];

const list = (definition: string, levels = CLAUSES, restarts: readonly number[] = []): List => ({
  definition,
  levels,
  restarts: new Set(restarts),
});

const LISTS = new Map([
  ['1', list('clauses')],
  ['2', list('clauses')],
  ['5', list('clauses', [level('decimal', '%1', { start: 5 }), ...CLAUSES.slice(1)], [0])],
  ['9', list('other', [level('bullet', '•'), level('hebrew1', '%2')])],
]);

test.each([
  ['a list continues another one with the same definition', '1/0 1/1 2/1 2/0 2/1', 'A. A.1 A.2 B. B.1'],
  ['a list begins at its own start, and goes on from there', '1/0 5/0 5/0 1/0', 'A. 5 6 G.'],
  [
    'a level can go on when the level above it does',
    '1/0 1/1 1/2 1/1 1/2 1/0 1/2',
    'A. A.1 1 (i) A.2 2 (ii) B. 1 (i)',
  ],
  ['a legal number has only digits', '1/0 1/0 1/3', 'A. B. 2.1.1'],
  ['an upper level without a paragraph counts', '1/1 1/0', 'A.1 B.'],
  ['the library draws bullets and other scripts', '9/0 9/1 7/0', 'null null null'],
])('%s', (_name, paragraphs, expected) => {
  const numbers = new ListNumbers(LISTS);
  const shown = paragraphs.split(' ').map((paragraph) => {
    const [id = '', at] = paragraph.split('/');
    return String(numbers.next(id, Number(at)));
  });
  expect(shown.join(' ')).toBe(expected);
});

test('numbers after Z repeat their letter', () => {
  const numbers = new ListNumbers(LISTS);
  const shown = Array.from({ length: 53 }, () => numbers.next('1', 0));
  expect([shown[25], shown[26], shown[27], shown[52]]).toEqual(['Z.', 'AA.', 'BB.', 'AAA.']);
});
