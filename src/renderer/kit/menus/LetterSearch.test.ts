import { expect, test, vi } from 'vitest';
import { LetterSearch } from './LetterSearch';

test('letters find the entry that begins with them, and a repeated letter finds the next one', () => {
  vi.useFakeTimers();
  const names = ['Brick', 'Concrete', 'Cork', 'Beam steel', '10 Sections', '11 Details'];
  const search = new LetterSearch();
  let at = -1;
  const type = (letters: string) => {
    for (const letter of letters) at = search.find(letter, names, at);
    vi.advanceTimersByTime(1500);
    return names[at];
  };
  expect(type('b')).toBe('Brick');
  expect(type('b')).toBe('Beam steel');
  expect(type('bb')).toBe('Beam steel');
  expect(type('Cor')).toBe('Cork');
  expect(type('11')).toBe('11 Details');
  expect(type('x')).toBeUndefined();
  vi.useRealTimers();
});
