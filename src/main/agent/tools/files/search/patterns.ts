import { escapeRegExp } from '../../../../../shared/escapeRegExp';

/**
 * Returns the text as a regular expression, or an expression that matches it literally if it isn't a valid
 * one.
 */
export function searchPattern(text: string): RegExp {
  try {
    return new RegExp(text, 'i');
  } catch {
    return new RegExp(escapeRegExp(text), 'i');
  }
}

/** Returns an expression that matches a whole path or name, with "/" as separator. */
export function globToRegExp(glob: string): RegExp {
  let open = 0;
  const source = glob.replace(/\*\*\/|\*\*|[\\^$.*+?()[\]{}|,]/g, (sign) => {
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
        return `\\${sign}`;
    }
  });
  return new RegExp(`^${source}${')'.repeat(open)}$`, 'is');
}
