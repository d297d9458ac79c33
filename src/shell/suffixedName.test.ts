import { expect, test } from 'vitest';
import { suffixedName } from './suffixedName';

test.each([
  ['plan.final.pdf', 'plan.final (2).pdf'],
  ['.env', '.env (2)'],
  [`${'x'.repeat(251)}.pdf`, `${'x'.repeat(247)} (2).pdf`],
  // Each of these characters takes four bytes.
  [`${'📐'.repeat(62)}.pdf`, `${'📐'.repeat(61)} (2).pdf`],
])('%s with a suffix fits on the disk', (name, expected) => {
  expect(suffixedName(name, ' (2)')).toBe(expected);
});
