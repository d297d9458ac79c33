/** Matches a number as the reader formats it: with commas between the thousands and a decimal point. */
const FORMATTED_NUMBER = /\d[\d,]*(?:\.\d+)?|\.\d+/g;

/**
 * Returns a function that replaces the separators in formatted numbers by those of a language, as Excel does.
 * In German, for example, "1,500" would be read as one and a half.
 */
export function separatorsOf(language: string): (text: string) => string {
  const parts = new Intl.NumberFormat(language, { numberingSystem: 'latn' }).formatToParts(1_234_567.5);
  const signOf = (type: 'group' | 'decimal') => parts.find((part) => part.type === type)?.value ?? '';
  const group = signOf('group');
  const decimal = signOf('decimal');
  return (text) =>
    text.replace(FORMATTED_NUMBER, (number) =>
      number.replace(/[.,]/g, (sign) => (sign === ',' ? group : decimal)),
    );
}
