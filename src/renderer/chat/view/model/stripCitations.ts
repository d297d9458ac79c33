/** Matches code, which stays as it was written. */
const CODE =
  /^[ \t]*(`{3,}|~{3,})[^\n]*(?:\n[\s\S]*?(?:^[ \t]*\1[`~]*[ \t]*$|(?![\s\S]))|(?![\s\S]))|(?<!`)(`+)(?!`)[^\n]*?[^`]\2(?!`)/gm;
/**
 * Matches one or more citation marks of the agent with the spaces around them. The second alternative is a
 * mark that is still being streamed.
 */
const MARKS =
  /([ \t]*)(?:(?:\uE200cite[\s\S]*?\uE201|\uE200[\s\S]*$|【cite】\s*turn\d+(?:view|search|file)\d+\s*【|[\uE000-\uF8FF])([ \t]*))+/g;

/** Removes the citation marks from the agent's text, except in code, and closes the gaps. */
export function stripCitations(text: string | null | undefined): string {
  if (!text) return '';
  if (!/[\uE000-\uF8FF]|【cite】/.test(text)) return text;
  let prose = '';
  let at = 0;
  for (const code of text.matchAll(CODE)) {
    prose += withoutMarks(text, at, code.index) + code[0];
    at = code.index + code[0].length;
  }
  return prose + withoutMarks(text, at, text.length);
}

function withoutMarks(text: string, from: number, to: number): string {
  return text
    .slice(from, to)
    .replace(MARKS, (found: string, before: string, after: string, place: number) => {
      const start = from + place;
      const follows = text.charAt(start + found.length);
      // Two spaces at the end of a line are a line break.
      if (follows === '\n') return after;
      if (start === 0 || text.charAt(start - 1) === '\n') return before;
      return /[.,;:!?)]/.test(follows) || follows === '' ? '' : before || after ? ' ' : '';
    });
}
