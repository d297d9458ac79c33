import { foldedText } from '../../../../shared/foldedText';
import type { CommandCatalog, CommandItem } from '../../../../shared/protocol/rest';
import { scoreCommandMatch } from './scoreCommandMatch';

type Category = CommandCatalog['categories'][number];

export interface CommandMatch {
  readonly command: CommandItem;
  readonly category: Category;
  readonly score: number;
  /** Positions of the matched characters in the title, in ascending order. */
  readonly hits: readonly number[];
}

export interface CommandGroup {
  readonly category: Category;
  /** Matches with the best ones first. */
  readonly matches: readonly CommandMatch[];
}

export function findCatalogCommand(
  catalog: CommandCatalog | null,
  id: string,
): Pick<CommandMatch, 'command' | 'category'> | null {
  for (const category of catalog?.categories ?? []) {
    const command = category.items.find((item) => item.id === id);
    if (command) return { command, category };
  }
  return null;
}

/**
 * Returns the commands that match a query, ordered by the catalog's categories. An empty query matches every
 * command.
 */
export function matchCommands(catalog: CommandCatalog, query: string): readonly CommandGroup[] {
  const words = foldedText(query).split(/\s+/).filter(Boolean);
  return catalog.categories.flatMap((category) => {
    const matches = category.items
      .flatMap((command, index) => matchAll(words, command, category, index))
      .sort((a, b) => b.score - a.score);
    return matches.length > 0 ? { category, matches } : [];
  });
}

function matchAll(
  words: readonly string[],
  command: CommandItem,
  category: Category,
  index: number,
): readonly CommandMatch[] {
  if (words.length === 0) return [{ command, category, score: -index, hits: [] }];
  // Lowers the score slightly by position, so that the earlier of two equal matches comes first.
  let score = -index / 100;
  const hits = new Set<number>();
  for (const word of words) {
    const match = scoreCommandMatch(word, command, category);
    if (!match) return [];
    score += match.score;
    for (const hit of match.hits) hits.add(hit);
  }
  return [{ command, category, score, hits: [...hits].sort((a, b) => a - b) }];
}

/** Returns the match with the highest score, or the first of several. */
export function bestMatch(matches: readonly CommandMatch[]): CommandMatch | undefined {
  let best: CommandMatch | undefined;
  for (const match of matches) if (!best || match.score > best.score) best = match;
  return best;
}
