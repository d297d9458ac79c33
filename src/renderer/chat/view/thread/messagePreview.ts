const PREVIEW_CHARACTERS = 500;

/** The beginning of a long message; null for one that is shown whole. */
export function messagePreview(text: string): string | null {
  // By code point, so that no character is cut in half.
  const characters = [...text];
  if (characters.length <= PREVIEW_CHARACTERS) return null;
  return `${characters.slice(0, PREVIEW_CHARACTERS).join('').trimEnd()}…`;
}
