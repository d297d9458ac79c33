/**
 * Returns a text in a form that can be compared regardless of case. Programs and macOS may store a letter
 * such as "ü" as one character or as two. In Turkish, "i" and "ı" are the lower case of "İ" and "I", so all
 * four are treated as "i".
 */
export const foldedText = (text: string): string =>
  text
    .normalize('NFC')
    .toLowerCase()
    .replace(/i\u0307|ı/g, 'i');
