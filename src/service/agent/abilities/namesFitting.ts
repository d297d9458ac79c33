import { escapeRegExp } from '../../../shared/escapeRegExp';
import { foldedText } from '../../../shared/foldedText';

/**
 * Returns the items whose name is the given one. If there are none, returns those with the name as whole words, or
 * else at the beginning of words. A number such as "1" never fits "10" or "1.5".
 */
export function namesFitting<Item>(
  items: readonly Item[],
  written: string,
  namesOf: (item: Item) => readonly string[],
): readonly Item[] {
  const wanted = foldedText(written.trim());
  const fitting = (isMeant: (name: string) => boolean) =>
    items.filter((item) => namesOf(item).some((name) => isMeant(foldedText(name))));
  const whole = new RegExp(`${START}${escapeRegExp(wanted)}${END}`, 'u');
  const attempts = [(name: string) => name.trim() === wanted, (name: string) => whole.test(name)];
  for (const isMeant of attempts) {
    const found = fitting(isMeant);
    if (found.length > 0) return found;
  }
  return fitting((name) => hasWordBeginning(name, wanted));
}

/** Whether a word of the name begins with the given text. */
export function hasWordBeginning(name: string, written: string): boolean {
  const wanted = foldedText(written.trim());
  const end = /\p{N}$/u.test(wanted) ? END : '';
  return new RegExp(`${START}${escapeRegExp(wanted)}${end}`, 'u').test(foldedText(name));
}

const START = '(?<![\\p{L}\\p{N}]|\\p{N}[.,])';
const END = '(?![\\p{L}\\p{N}]|[.,]\\p{N})';
