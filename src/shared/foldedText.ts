/**
 * Returns a text in a form that can be compared regardless of case. Programs and macOS may store a letter
 * such as "ü" as one character or as two.
 */
export const foldedText = (text: string): string => text.normalize('NFC').toLowerCase();
