import { foldedText } from '../../../../shared/foldedText';
import type { CommandCatalog, CommandItem } from '../../../../shared/protocol/rest';

interface WordMatch {
  readonly score: number;
  /** Positions of the matched characters in the title. */
  readonly hits: readonly number[];
}

/** Rates how well a command matches one word of a query. Returns null if it doesn't match. */
export function scoreCommandMatch(
  word: string,
  command: CommandItem,
  category: Pick<CommandCatalog['categories'][number], 'id' | 'title'>,
): WordMatch | null {
  const title = foldedText(command.title);
  const id = foldedText(command.id);
  const inTitle = (score: number, at: number) => ({
    score,
    hits: Array.from({ length: word.length }, (_, index) => at + index),
  });
  const elsewhere = (score: number) => ({ score, hits: [] });

  if (title.startsWith(word)) return inTitle(100, 0);
  if (id.startsWith(word)) return elsewhere(95);
  const wordStart = wordStartsOf(title).find((start) => title.startsWith(word, start));
  if (wordStart !== undefined) return inTitle(80, wordStart);
  if (title.includes(word)) return inTitle(60, title.indexOf(word));
  if (id.includes(word)) return elsewhere(55);
  const scattered = scatteredPositions(word, title);
  if (scattered) return { score: 40, hits: scattered };
  if (scatteredPositions(word, id)) return elsewhere(35);
  if (word.length >= 3 && foldedText(command.description).includes(word)) return elsewhere(20);
  if (foldedText(category.title).startsWith(word) || category.id.startsWith(word)) return elsewhere(15);
  return null;
}

function wordStartsOf(text: string): readonly number[] {
  return Array.from(text.matchAll(/[\p{L}\p{N}]+/gu), ({ index }) => index);
}

/**
 * Returns the positions of a word's characters in a text, each after the previous one, or null if a character
 * is missing.
 */
function scatteredPositions(word: string, text: string): readonly number[] | null {
  const places: number[] = [];
  for (const character of word) {
    const place = text.indexOf(character, (places.at(-1) ?? -1) + 1);
    if (place < 0) return null;
    places.push(place);
  }
  return places;
}
