import { expect, test } from 'vitest';
import { visibleText } from './visibleText';

test.each([
  ['empty lines', `ls\n${' \n'.repeat(199)}touch pwned`, 'ls\n⟨199 empty lines⟩\ntouch pwned'],
  ['long rows of blanks', `ls${' '.repeat(300)}; touch pwned`, 'ls⟨300 blanks⟩; touch pwned'],
  ['a change of the direction of writing', 'rm \u202Etxt.a\u202C b', 'rm ⟨U+202E⟩txt.a⟨U+202C⟩ b'],
  ['characters without width', 'a\u200Bb\u{E0041}\u3164\r', 'a⟨U+200B⟩b⟨U+E0041⟩⟨U+3164⟩⟨U+000D⟩'],
])('shows %s', (_name, text, shown) => {
  expect(visibleText(text)).toBe(shown);
});

test('leaves usual text as it is', () => {
  const text = `def plan():\n\n\n${' '.repeat(16)}return "👩‍🎨 ❤️ שלום"\t# ü`;
  expect(visibleText(text.replaceAll('\n', '\r\n'))).toBe(text);
});
