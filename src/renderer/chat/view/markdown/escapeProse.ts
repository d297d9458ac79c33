import { mapProse } from './mapProse';

/** Matches inline code and URLs, which stay as they are. */
const UNTOUCHED = /(`+)[^`].*?\1|(?:https?:\/\/|www\.)\S+/;
/**
 * Matches an absolute Windows path, or a relative one that is the target of a link. A space only belongs to
 * the path if a backslash follows soon.
 */
const WINDOWS_PATH =
  /(?:(?<![\p{L}\p{N}\\])(?:[a-z]:\\|\\\\(?=[\p{L}\p{N}]))|(?<=\]\(<?)(?=[\p{L}\p{N}._-]+\\))(?:[^\s`|<>"*]| (?=[^\\`|<>"*:]{1,60}\\))*/u;
/**
 * Matches an asterisk within a word or a product. Languages such as Chinese don't separate words, so that an
 * asterisk between two of their characters can begin an emphasis.
 */
const INNER_ASTERISK =
  /(?<=[\p{sc=Latn}\p{sc=Grek}\p{sc=Cyrl}\p{N}])\*(?=[\p{sc=Latn}\p{sc=Grek}\p{sc=Cyrl}\p{N}])/u;
const SIGNS = new RegExp(`${UNTOUCHED.source}|(${WINDOWS_PATH.source})|${INNER_ASTERISK.source}`, 'giu');
/** Matches a line of indented code, where an escape would be visible. */
const INDENTED_CODE = /^(?: {4}|\t)\s*(?![-+*\d\s])/;

/**
 * Escapes signs that belong to the text but that Markdown would hide: asterisks as in "Ingenieur*innen" and
 * "3*4*5 m", which would read "345 m", and the backslashes and underscores of Windows paths such as
 * "C:\House\_old_".
 */
export function escapeProse(text: string): string {
  return mapProse(text, (line) =>
    INDENTED_CODE.test(line)
      ? line
      : line.replace(SIGNS, (found, _ticks, path?: string) => {
          if (path !== undefined) return isEscaped(path) ? path : path.replace(/[\\_]/g, '\\$&');
          return found === '*' ? '\\*' : found;
        }),
  );
}

/** Whether the author has already escaped the backslashes of a path, as Markdown requires. */
function isEscaped(path: string): boolean {
  return /^[^\\]+\\\\/.test(path);
}
