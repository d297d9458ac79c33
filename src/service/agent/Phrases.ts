const SPACE = '(?:^|[,:]?\\s+)';
/** Punctuation at the end of a sentence, which isn't part of a name. The dots in ".." and "ls ." are. */
const END = '(?:(?<=[\\p{L}\\p{N}"”“»’\'`)/\\\\])[.!?]+)?\\s*$';
/**
 * Text in quotes. Curly quotes may contain further ones, and an apostrophe between letters doesn't end a text in
 * single quotes.
 */
const QUOTED =
  "“(?:[^“”]|“[^“”]*”)*”|[\"“”„«»][^\"“”„«»]*[\"“”„«»]|['‘’‚`](?:[^'‘’‚`]|(?<=\\p{L})['’](?=\\p{L}))*['‘’‚`]";

const TOKEN = /\[([^\]]+)\]|\(([^)]+)\)|"<(\w+)>"|\{(\w+)\}|<(\w+)(\.\.\.)?>|(\S+)/g;

/**
 * Matches different ways to express the same request. In a phrase, `(a|b)` is a required choice and `[a|b]`
 * an optional one. `<name>` matches as few words as possible, `<name...>` as many as possible, `"<name>"` only
 * quoted text, and `{name}` quoted text or a single word.
 */
export class Phrases {
  readonly #patterns: readonly RegExp[];

  constructor(...phrases: readonly string[]) {
    this.#patterns = phrases.map((phrase) => new RegExp(`^${patternOf(phrase)}${END}`, 'isu'));
  }

  /**
   * Returns the text for each name in the first phrase that matches, without quotes, or null if none matches.
   */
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
    .map(([, optional, choice, inQuotes, oneWord, name, greedy, word = '']) => {
      if (optional) return `(?:${alternativesOf(optional)})?`;
      if (choice) return `(?:${alternativesOf(choice)})`;
      if (inQuotes) return `${SPACE}(?<${inQuotes}>${QUOTED})`;
      if (oneWord) return `${SPACE}(?<${oneWord}>${QUOTED}|[^\\s"“”„«»]+)`;
      if (name) return `${SPACE}(?<${name}>.+${greedy ? '' : '?'})`;
      return word === ':' ? '\\s*:' : SPACE + word.replace(/[$.?*+]/g, '\\$&').replaceAll('’', "['’]");
    })
    .join('');
}

function alternativesOf(choice: string): string {
  return choice.split('|').map(patternOf).join('|');
}

const WHOLLY_QUOTED = new RegExp(`^(?:${QUOTED})$`, 'u');

function unquoted(text: string): string {
  const inner = text.trim();
  return WHOLLY_QUOTED.test(inner) ? inner.slice(1, -1) : inner;
}

const OPENING =
  "(?:please|hi|hello|hey|dolva|ok|okay|now|then|(?:can|could|would|will) you|i(?:['’]d| would) like you to|i want you to)";
const BEFORE = new RegExp(`^(?:${OPENING}[\\s,!:]+)+`, 'i');
const AFTER = /(?:[\s,]+(?:please|for me|thanks|thank you))+[\s.!?]*$/i;

/**
 * Returns a message without the polite words around it. The words inside stay as they are, because they may be
 * the user's own text.
 */
export function plain(message: string): string {
  return withoutOpening(message).replace(AFTER, '');
}

/** Returns a message without the polite words before it. At the end, they may belong to a text for a file. */
export function withoutOpening(message: string): string {
  return message.trim().replace(BEFORE, '');
}

/** Whether a text looks like the name of a file instead of a folder or something else. */
export function looksLikeFile(text: string): boolean {
  return /^[^\n]*\.[\p{L}\p{N}]{1,8}$/u.test(text);
}
