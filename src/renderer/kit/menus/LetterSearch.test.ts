import { expect, test, vi } from 'vitest';
import { LetterSearch } from './LetterSearch';

test('letters find the entry that begins with them, and a repeated letter finds the next one', () => {
  vi.useFakeTimers();
  const names = [
    'Brick',
    'Concrete',
    'Cork',
    'Beam steel',
    '10 Sections',
    '11 Details',
    'U\u0308bergang',
    'İstanbul',
  ];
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
  // The name comes from a Mac, which stores the first letter as two characters.
  expect(type('Üb')).toBe('U\u0308bergang');
  expect(type('istan')).toBe('İstanbul');
  expect(type('x')).toBeUndefined();
  vi.useRealTimers();
});
