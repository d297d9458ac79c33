/** Matches codes for letters in IFC files, and escaped backslashes, which may stand before the name of a code. */
const CODES =
  /\\X2\\((?:[0-9A-F]{4})+)\\X0\\|\\X4\\((?:[0-9A-F]{8})+)\\X0\\|\\X\\([0-9A-F]{2})|\\S\\(.)|\\P[A-I]\\|\\\\/gi;

/**
 * Replaces the codes for letters in a part of an IFC file, such as those for umlauts. Doubled quotes and
 * backslashes stay doubled.
 */
export function decodeIfcLetters(text: string): string {
  const letters = (digits: string, length: number) =>
    digits.replace(new RegExp(`.{${length}}`, 'g'), (code) => letterOf(Number.parseInt(code, 16)));
  return text.replace(CODES, (code, two?: string, four?: string, one?: string, shifted?: string) => {
    if (two) return letters(two, 4);
    if (four) return letters(four, 8);
    if (one) return letters(one, 2);
    if (shifted) return letterOf(shifted.charCodeAt(0) + 128);
    return code === '\\\\' ? code : '';
  });
}

/**
 * Returns the character for a code, including halves of surrogate pairs. Invalid codes return the replacement
 * character.
 */
const letterOf = (code: number): string => (code <= 0x10ffff ? String.fromCodePoint(code) : '\ufffd');
