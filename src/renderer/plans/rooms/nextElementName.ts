/**
 * Returns the next name in a series, such as W-010 after W-009, or BA after AZ. A name without a series gets
 * a number.
 */
export function nextElementName(name: string): string {
  const [digits] = /\d+$/.exec(name) ?? [];
  if (digits) {
    const next = (BigInt(digits) + 1n).toString().padStart(digits.length, '0');
    return name.slice(0, -digits.length) + next;
  }
  const [letters] = /[a-z]+$/i.exec(name) ?? [];
  if (letters) return name.slice(0, -letters.length) + nextLetters(letters);
  return name ? `${name} 1` : '1';
}

function nextLetters(letters: string): string {
  const last = letters.slice(-1);
  const before = letters.slice(0, -1);
  if (last !== 'z' && last !== 'Z') return before + String.fromCharCode(last.charCodeAt(0) + 1);
  const first = last === 'z' ? 'a' : 'A';
  if (before) return nextLetters(before) + first;
  return first + first;
}
