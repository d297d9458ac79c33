/** Characters that can't be seen or that change the direction of writing, but not those within emoji. */
const INVISIBLE =
  /(?![\n\t]|\ufe0e|\ufe0f|\u200d\p{Extended_Pictographic})[\p{Cc}\p{Default_Ignorable_Code_Point}\p{Zl}\p{Zp}\u2800]/gu;

/**
 * Shows what a text of the agent could use to hide part of itself from the user who answers it: empty lines and
 * blanks that push the rest out of sight, and invisible characters.
 */
export function visibleText(text: string): string {
  return (
    text
      .replaceAll('\r\n', '\n')
      .replace(INVISIBLE, codeOf)
      .replace(/^(?:[^\S\n]*\n){3,}/gm, (lines) => `⟨${lines.split('\n').length - 1} empty lines⟩\n`)
      // Code is rarely indented that far.
      .replace(/[^\S\n]{40,}/g, (blanks) => `⟨${blanks.length} blanks⟩`)
  );
}

function codeOf(character: string): string {
  return `⟨U+${character.codePointAt(0)?.toString(16).toUpperCase().padStart(4, '0')}⟩`;
}
