import { mapProse } from './mapProse';

/** Matches inline code, a URL, or an asterisk within a word or a product. */
const CODE_OR_URL_OR_ASTERISK = /(`+)[^`].*?\1|https?:\/\/\S+|(?<=[\p{L}\p{N}])\*(?=[\p{L}\p{N}])/gu;
/** Matches a line of indented code, where an escape would be visible. */
const INDENTED_CODE = /^(?: {4}|\t)\s*(?![-+*\d\s])/;

/**
 * Escapes asterisks within words and products, such as "Ingenieur*innen" and "3*4*5 m". Markdown would take them for
 * emphasis and hide them, so that the product would read "345 m".
 */
export function keepAsterisks(text: string): string {
  return mapProse(text, (line) =>
    INDENTED_CODE.test(line)
      ? line
      : line.replace(CODE_OR_URL_OR_ASTERISK, (found) => (found === '*' ? '\\*' : found)),
  );
}
