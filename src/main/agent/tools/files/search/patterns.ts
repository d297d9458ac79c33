import { escapeRegExp } from '../../../../../shared/escapeRegExp';
import { withoutLookAlikes } from '../../../../../shared/lookAlikes';

export interface SearchPattern {
  /** Returns the position of the first match in a line, or -1. */
  find(line: string): number;
  /** Whether the text isn't a valid expression, so that it is searched as it stands. */
  readonly isPlainText: boolean;
}

const isAscii = (text: string): boolean => /^[\0-\x7f]*$/.test(text);

/** Names that other tools use in a character class, such as `[[:space:]]`. */
const CLASSES: Readonly<Record<string, string>> = {
  alpha: '\\p{L}',
  alnum: '\\p{L}\\p{N}',
  digit: '\\d',
  punct: '\\p{P}\\p{S}',
  space: '\\s',
};

const WORD = '\\p{IDC}';
const WORD_END = `(?<!${WORD})(?=${WORD})|(?<=${WORD})(?!${WORD})`;

/** Escapes that JavaScript limits to English letters. */
const ESCAPES: Readonly<Record<string, string>> = {
  w: WORD,
  W: '\\P{IDC}',
  b: `(?:${WORD_END})`,
  B: `(?!${WORD_END})`,
};

/** Returns a pattern, which may be in the notation of other tools, for the flag `u`. */
function unicodePattern(pattern: string): string {
  return (
    pattern
      .replace(/\(\?i\)/g, '')
      .replace(/\(\?P</g, '(?<')
      .replace(/\(\?P=(\w+)\)/g, '\\k<$1>')
      .replace(/\\<(?=\w)|(?<=\w)\\>/g, '\\b')
      .replace(/\[:(\w+):\]/g, (part, name: string) => CLASSES[name] ?? part)
      // The flag forbids escaping ordinary characters, such as "-".
      .replace(/\\([\s\S])/g, (part, sign: string) =>
        /[a-z\d]/i.test(sign) ? (ESCAPES[sign] ?? part) : `\\u{${sign.charCodeAt(0).toString(16)}}`,
      )
  );
}

/** Returns null if the pattern isn't valid. */
function compile(pattern: string): RegExp | null {
  try {
    return new RegExp(unicodePattern(pattern), 'iu');
  } catch {
    try {
      // The flag `u` also forbids some valid patterns, such as "a {".
      return new RegExp(pattern, 'i');
    } catch {
      return null;
    }
  }
}

/**
 * Returns the text as a regular expression that ignores case. Letters of all languages count as letters, and
 * characters that look the same are equal.
 */
export function searchPattern(text: string): SearchPattern {
  const composed = text.normalize('NFC');
  const expression = compile(composed);
  const source = expression ? composed : escapeRegExp(composed);
  const exact = expression ?? new RegExp(source, 'i');
  const plain = withoutLookAlikes(source);
  const loose = compile(plain) ?? exact;
  return {
    isPlainText: !expression,
    find(line) {
      const position = line.normalize('NFC').search(exact);
      if (position >= 0 || (plain === source && isAscii(line))) return position;
      return withoutLookAlikes(line).search(loose);
    },
  };
}

/**
 * Returns a function that tells whether a glob matches a file, given by its path below the searched folder and
 * with "/" as separator. A glob without a slash is compared with the file's name. Commas may separate several
 * globs. On Windows, "\\" is a slash as well, as in the paths that the agent sees.
 */
export function globFilter(glob: string, platform = process.platform): (path: string) => boolean {
  const withSlashes = platform === 'win32' ? glob.replaceAll('\\', '/') : glob;
  const whole = withSlashes.normalize('NFC').replace(/^\.\//, '');
  const parts = whole.split(/,(?![^{]*\})/).map((part) => part.trim());
  const isList = parts.length > 1 && parts.every((part) => /[*?.]/.test(part));
  const filters = [whole, ...(isList ? parts : [])].map((part) => {
    const pattern = globToRegExp(part);
    return (path: string) => pattern.test(part.includes('/') ? path : path.replace(/^.*\//s, ''));
  });
  return (path) => filters.some((matches) => matches(path.normalize('NFC')));
}

function globToRegExp(glob: string): RegExp {
  let open = 0;
  const source = glob.replace(/\[!?[^\]/]+\]|\*\*\/|\*\*|[\\^$.*+?()[\]{}|,]/g, (sign) => {
    switch (sign) {
      case '**/':
        return '(?:.*/)?';
      case '**':
        return '.*';
      case '*':
        return '[^/]*';
      case '?':
        return '[^/]';
      case '{':
        open += 1;
        return '(?:';
      case '}':
        if (open === 0) return '\\}';
        open -= 1;
        return ')';
      case ',':
        return open > 0 ? '|' : ',';
      default:
        return sign.length > 1 ? choiceSource(sign) : `\\${sign}`;
    }
  });
  return new RegExp(`^${source}${')'.repeat(open)}$`, 'is');
}

/** Returns the expression for brackets in a glob, such as "[a-c]" or "[!x]". They may also be part of a name. */
function choiceSource(brackets: string): string {
  const literal = escapeRegExp(brackets);
  const choice = brackets.replace(/^\[!/, '[^').replace(/\\/g, '\\\\');
  try {
    new RegExp(choice);
    return `(?:${choice}|${literal})`;
  } catch {
    return literal;
  }
}
