const SPACE = '(?:^|[,:]?\\s+)';
/** The end of a sentence is no part of a name; that of "..", or of "ls .", is. */
const END = '(?:(?<=[\\p{L}\\p{N}"”“»’\'`)/\\\\])[.!?]+)?\\s*$';
const QUOTED = '["“”„«»][^"“”„«»]+["“”„«»]|[\'‘’‚`][^\'‘’‚`]+[\'‘’‚`]';

const TOKEN = /\[([^\]]+)\]|\(([^)]+)\)|"<(\w+)>"|<(\w+)(\.\.\.)?>|(\S+)/g;

/**
 * Ways to say one thing. In a phrase, `(a|b)` is a choice and `[a|b]` one that may be missing; `<name>` takes
 * some words, `<name...>` as many as it can, and `"<name>"` only what stands in quotes.
 */
export class Phrases {
  readonly #patterns: readonly RegExp[];

  constructor(...phrases: readonly string[]) {
    this.#patterns = phrases.map((phrase) => new RegExp(`^${patternOf(phrase)}${END}`, 'isu'));
  }

  /** What the names hold, without quotes, by the first phrase that fits; null when none does. */
  match(text: string): Readonly<Record<string, string | undefined>> | null {
    for (const pattern of this.#patterns) {
      const match = pattern.exec(text);
      if (!match) continue;
      const named = Object.entries(match.groups ?? {});
      return Object.fromEntries(named.map(([name, value]) => [name, value && unquoted(value)]));
    }
    return null;
  }
}

function patternOf(phrase: string): string {
  const tokens = [...phrase.matchAll(TOKEN)];
  return tokens
    .map(([, optional, choice, inQuotes, name, greedy, word = '']) => {
      if (optional) return `(?:${alternativesOf(optional)})?`;
      if (choice) return `(?:${alternativesOf(choice)})`;
      if (inQuotes) return `${SPACE}(?<${inQuotes}>${QUOTED})`;
      if (name) return `${SPACE}(?<${name}>.+${greedy ? '' : '?'})`;
      return word === ':' ? '\\s*:' : SPACE + word.replace(/[$.?*+]/g, '\\$&');
    })
    .join('');
}

function alternativesOf(choice: string): string {
  return choice.split('|').map(patternOf).join('|');
}

const WHOLLY_QUOTED = new RegExp(`^(?:${QUOTED})$`);

function unquoted(text: string): string {
  const inner = text.trim();
  return WHOLLY_QUOTED.test(inner) ? inner.slice(1, -1) : inner;
}

const OPENING =
  '(?:please|hi|hello|hey|dolva|ok|okay|now|then|(?:can|could|would|will) you|i(?:’d| would) like you to|i want you to)';
const BEFORE = new RegExp(`^(?:${OPENING}[\\s,!:]+)+`, 'i');
const AFTER = /(?:[\s,]+(?:please|for me|thanks|thank you))+[\s.!?]*$/i;

/** A message in the form that phrases are written in: without politeness, with one kind of apostrophe. */
export function plain(message: string): string {
  return message
    .trim()
    .replace(/(?<=\p{L})'(?=\p{L})/gu, '’')
    .replace(BEFORE, '')
    .replace(AFTER, '');
}

/** Whether a text names a file rather than a folder or anything else. */
export function looksLikeFile(text: string): boolean {
  return /^[^\n]*\.[\p{L}\p{N}]{1,8}$/u.test(text);
}
