const MAX_CODE = 0xffff;

const known = new Map<string, string>();

/**
 * Returns the characters with a Unicode property as ranges for a character class. Patterns can't use the
 * property itself, because the flag for it forbids much that is allowed otherwise, such as `\-`.
 */
function characterRanges(property: string): string {
  const before = known.get(property);
  if (before !== undefined) return before;
  const pattern = new RegExp(property, 'u');
  const escaped = (code: number) => `\\u${code.toString(16).padStart(4, '0')}`;
  let ranges = '';
  let start = -1;
  for (let code = 0; code <= MAX_CODE + 1; code += 1) {
    const belongs = code <= MAX_CODE && pattern.test(String.fromCharCode(code));
    if (belongs && start < 0) start = code;
    if (belongs || start < 0) continue;
    ranges += code - start === 1 ? escaped(start) : `${escaped(start)}-${escaped(code - 1)}`;
    start = -1;
  }
  known.set(property, ranges);
  return ranges;
}

/** Returns the characters of words in all languages, for a character class. */
export const wordRanges = (): string => characterRanges('[\\p{L}\\p{M}\\p{N}_]');

/** Names that other tools use in a character class, such as `[[:space:]]`. */
const NAMED_CLASSES: Readonly<Record<string, string>> = {
  alpha: '[\\p{L}\\p{M}]',
  alnum: '[\\p{L}\\p{M}\\p{N}]',
  word: '[\\p{L}\\p{M}\\p{N}_]',
  upper: '\\p{Lu}',
  lower: '\\p{Ll}',
  digit: '[0-9]',
  xdigit: '[0-9A-Fa-f]',
  space: '\\s',
  blank: '[ \\t]',
  punct: '[\\p{P}\\p{S}]',
};

/** Matches the parts of a pattern that other tools write differently, and all escaped characters. */
const PARTS =
  /\\[pP]\{[^}]*\}|\\x\{[\da-fA-F]{1,4}\}|\\[\s\S]|\[:(?:\w+):\]|\(\?P[<=]\w+[>)]|\(\?[a-z]*(?:-[a-z]+)?\)|\(\?[a-z]+:|[[\]]/g;

/**
 * Translates a pattern in the notation of other tools into one for JavaScript. `word` are the characters of
 * words, for a character class.
 */
export function translatePattern(pattern: string, word: string): string {
  const isWide = word !== '\\w';
  const before = `(?<![${word}])(?=[${word}])`;
  const after = `(?<=[${word}])(?![${word}])`;
  let inClass = false;
  const group = (characters: string, isNegated = false) => {
    if (!inClass) return `[${isNegated ? '^' : ''}${characters}]`;
    return isNegated ? characterRanges(`[^${characters}]`) : characters;
  };
  return pattern.replace(PARTS, (part) => {
    if (part === '[' || part === ']') {
      inClass = part === '[';
      return part;
    }
    const [, name = ''] = /^\[:(\w+):\]$/.exec(part) ?? [];
    if (name !== '') return inClass && NAMED_CLASSES[name] ? characterRanges(NAMED_CLASSES[name]) : part;
    if (/^\\[pP]/.test(part)) return group(characterRanges(part.replace('\\P', '\\p')), part[1] === 'P');
    if (part.startsWith('\\x{')) return `\\u${part.slice(3, -1).padStart(4, '0')}`;
    if (inClass && part.startsWith('(')) return part;
    if (part.startsWith('(?P<')) return `(?<${part.slice(4)}`;
    if (part.startsWith('(?P=')) return `\\k<${part.slice(4, -1)}>`;
    if (part.startsWith('(?')) return part.endsWith(':') ? '(?:' : '';
    if (isWide && part === '\\w') return group(word);
    if (isWide && part === '\\W') return group(word, true);
    if (inClass) return part;
    if (isWide && part === '\\b') return `(?:${before}|${after})`;
    if (isWide && part === '\\B') return `(?!${before}|${after})`;
    // Some programs escape ordinary angle brackets, too.
    if (part === '\\<') return `(?:<|${before})`;
    if (part === '\\>') return `(?:>|${after})`;
    if (part === '\\A') return '^';
    return part === '\\z' || part === '\\Z' ? '$' : part;
  });
}
