import { changeFile } from '../consent';
import { addedLines } from '../diff';
import { findFile, isVagueName } from '../findFile';
import { code, count, formerFiles, outputFiles } from '../markdown';
import { looksLikeFile, Phrases } from '../Phrases';
import { requireText } from '../requireText';
import { Unable } from '../Turn';
import type { Ability } from './ability';
import { hasCommasBetweenCells, occurrencesOf } from './standalone';

const THING = '[the] [text|word|words]';
const FILE = '[the|my] [file] [called|named] <path>';

/** A text of several words must be in quotes. Otherwise, its end can't be told from the rest of the sentence. */
const phrases = new Phrases(
  `(replace|change) ${THING} {old} (with|by|to|into) ${THING} {text} in ${FILE}`,
  '(replace|change) [a|some] text [in a file]',
);

const EXAMPLE = 'replace “oak” with “beech” in notes.txt';

interface ChangeWish {
  readonly old?: string;
  readonly text?: string;
  readonly path?: string;
  /** Whether the path may be more than a name. See `isVagueName`. */
  readonly isVague?: true;
}

const MAX_SHOWN = 20;
/** Maximum number of longer words that an answer names. */
const MAX_NAMED = 3;

export const changeText: Ability<ChangeWish> = {
  id: 'replace-text',
  icon: 'GitCompareArrows',
  changes: true,
  title: 'Replace a text',
  example: EXAMPLE,

  understand({ text }) {
    const wish = phrases.match(text);
    if (wish?.path === undefined) return wish;
    if (!looksLikeFile(wish.path)) return null;
    return { ...wish, ...(isVagueName(text, wish.path) && { isVague: true }) };
  },

  explain({ text }) {
    if (!/^(?:replace|change)\s.*\.\p{L}\w*\b/isu.test(text)) return null;
    return `I don’t know which text to replace, and with what. Put both in quotes, and name the file at the end, for example: ${EXAMPLE}`;
  },

  async carryOut(wish, turn) {
    const file = await findFile(
      turn,
      wish.path ?? (await turn.ask('In which file should I replace a text?')),
      wish.isVague && EXAMPLE,
    );
    requireText(turn, file, 'change');
    const name = code(turn.workplace.nameOf(file));
    const old = wish.old ?? (await turn.ask('Which text should I replace?'));
    const text = wish.text ?? (await turn.ask(`What should replace “${old}”?`));
    let lines = '';
    let rest: readonly string[] = [];
    const written = await changeFile(turn, file, (content) => {
      const { changes, left } = replaceIn(content, old, text, hasCommasBetweenCells(file, content));
      if (changes.length === 0) throw new Unable(whyNothingChanges(name, old, left));
      lines = count(changes.length, 'line');
      rest = left;
      const shown = changes.slice(0, MAX_SHOWN).join('\n');
      const more = changes.length > MAX_SHOWN ? '\n…' : '';
      return {
        diff: changes.map((change) => `@@\n${change}`).join('\n'),
        shown: `Change ${lines} of ${file}:\n\n${shown}${more}`,
      };
    });
    if (!written) return `All right, I haven’t changed ${name}.`;
    const leftAlone =
      rest.length > 0
        ? [`I left ${code(old)} in ${count(rest.length, 'place')} where it’s only a part of ${listOf(rest)}.`]
        : [];
    return [
      `I’ve changed ${lines} of ${name}.`,
      ...leftAlone,
      ...formerFiles([written.former]),
      outputFiles([file]),
    ].join('\n\n');
  },
};

interface Replacement {
  /** Diff of each line that changes. */
  readonly changes: readonly string[];
  /** Longer words or numbers in which the text was left, once for each place. */
  readonly left: readonly string[];
}

/**
 * Replaces a text where it stands alone. If it never does, a word is replaced within longer words, but a number
 * never within longer numbers.
 */
function replaceIn(content: string, old: string, text: string, commasSeparate: boolean): Replacement {
  const lines = content
    .split('\n')
    .filter((line) => line.includes(old))
    .map((line) => ({ line, ...occurrencesOf(old, line, commasSeparate) }));
  const isPart = !/\p{N}/u.test(old) && lines.every(({ alone }) => alone.length === 0);
  const changes = lines.flatMap(({ line, alone, within }) => {
    const places = isPart ? within.map(({ at }) => at) : alone;
    return places.length > 0 ? [`-${line}\n${addedLines(replaceAt(line, places, old.length, text))}`] : [];
  });
  const left = isPart ? [] : lines.flatMap(({ within }) => within.map(({ whole }) => whole));
  return { changes, left };
}

function replaceAt(line: string, places: readonly number[], length: number, text: string): string {
  return places.reduceRight((changed, at) => changed.slice(0, at) + text + changed.slice(at + length), line);
}

function whyNothingChanges(name: string, old: string, left: readonly string[]): string {
  const [whole] = left;
  if (whole === undefined) return `${name} doesn’t contain ${code(old)}.`;
  return `In ${name}, ${code(old)} is only a part of ${listOf(left)}. Name the whole text, for example: replace “${whole}” with “…” in ${name}`;
}

function listOf(wholes: readonly string[]): string {
  const different = [...new Set(wholes)];
  const more = different.length > MAX_NAMED ? ' and others' : '';
  return `${different.slice(0, MAX_NAMED).map(code).join(', ')}${more}`;
}
