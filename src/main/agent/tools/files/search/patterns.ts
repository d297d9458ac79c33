import { escapeRegExp } from '../../../../../shared/escapeRegExp';
import { withoutLookAlikes } from '../../../../../shared/lookAlikes';
import { translatePattern, wordRanges } from './notations';

export interface SearchPattern {
  /** Returns the position of the first match in a line, or -1. */
  find(line: string): number;
  /** Whether the text isn't a valid expression, so that it is searched as it stands. */
  readonly isPlainText: boolean;
}

const isAscii = (text: string): boolean => /^[\0-\x7f]*$/.test(text);

/**
 * Returns the text as a regular expression that ignores case. Letters of all languages count as letters, and
 * characters that look the same are equal.
 */
export function searchPattern(text: string): SearchPattern {
  const compile = (pattern: string, word: string): RegExp | null => {
    try {
      return new RegExp(translatePattern(pattern, word), 'i');
    } catch {
      return null;
    }
  };
  const composed = text.normalize('NFC');
  const english = compile(composed, '\\w');
  const source = english ? composed : escapeRegExp(composed);
  // Most files contain only English letters, which the engine's own classes find fastest.
  const fast = english ?? new RegExp(source, 'i');
  const needsAll = !isAscii(composed);

  let expressions: readonly (readonly [pattern: RegExp, read: (line: string) => string])[] | undefined;
  const allExpressions = () => {
    const exact = compile(source, wordRanges()) ?? fast;
    const loose = compile(withoutLookAlikes(source), wordRanges()) ?? exact;
    return [[exact, (line: string) => line.normalize('NFC')] as const, [loose, withoutLookAlikes] as const];
  };
  return {
    isPlainText: !english,
    find(line) {
      if (!needsAll && isAscii(line)) return line.search(fast);
      expressions ??= allExpressions();
      for (const [pattern, read] of expressions) {
        const position = read(line).search(pattern);
        if (position >= 0) return position;
      }
      return -1;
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
