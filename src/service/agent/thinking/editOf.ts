import { findPassage } from '../../../shared/lookAlikes';
import { Unable } from '../Turn';

/**
 * Returns the diff that replaces a passage of a file, whose lines are joined by "\n". It consists of whole
 * lines. Throws unless the passage occurs exactly once.
 */
export function editOf(content: string, old: string, next: string): string {
  // The passage may include the line break after the last line, which `content` doesn't have.
  const text = `${content}\n`;
  const [passage, another] = findPassage(text, withPlainBreaks(old), withPlainBreaks(next));
  if (!passage) throw new Unable('The old text isn’t in the file. Read it again.');
  if (another) throw new Unable('The old text occurs several times. Include more of the text around it.');
  const { start, end, replacement } = passage;
  const lineStart = start === 0 ? 0 : text.lastIndexOf('\n', start - 1) + 1;
  const changed = text.slice(lineStart, start) + replacement;
  // If both texts end with a line break, the next line isn't affected.
  const isWhole = text[end - 1] === '\n' && (changed === '' || changed.endsWith('\n'));
  const lineEnd = isWhole ? end : text.indexOf('\n', end) + 1 || text.length;
  const removed = text.slice(lineStart, lineEnd);
  const added = changed + text.slice(end, lineEnd);
  if (added === removed) throw new Unable('The new text is the same as the old one.');
  return [...marked('-', removed), ...marked('+', added)].join('\n');
}

const withPlainBreaks = (text: string): string => text.replace(/\r\n?/g, '\n');

function marked(sign: string, lines: string): readonly string[] {
  return lines === ''
    ? []
    : lines
        .replace(/\n$/, '')
        .split('\n')
        .map((line) => sign + line);
}
