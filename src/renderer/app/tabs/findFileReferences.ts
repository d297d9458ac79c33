import { isAbsolutePath } from '../files/paths';
import { isHttpUrl, isKnownDocument } from './tabKinds';
import { cleanTarget } from './targets';

const ADDRESS = /https?:\/\/[^\s"'`<>)\]]+/gi;
/** Matches absolute paths and relative paths with an extension. The match ends before punctuation. */
const PATH =
  /(?:(?<![\p{L}\p{N}_.-])(?:~|[a-z]:)?[/\\][^\s"'`<>|*?]+|[^\s"'`<>|*?/\\]+(?:[/\\][^\s"'`<>|*?/\\]+)*\.[a-z\d]{1,6})(?=[\s"'`<>)\],.;:]|$)/giu;
const RELATIVE = /^[\p{L}\p{N}_.-]+(?:[/\\][\p{L}\p{N}_.-]+)*\.[a-z\d]{1,6}$/iu;

/** Returns the URLs and files that a text mentions, URLs first. */
export function findFileReferences(text: string, limit = 8): readonly string[] {
  const addresses = text.match(ADDRESS) ?? [];
  const paths = text.replace(ADDRESS, ' ').match(PATH) ?? [];
  const found = [
    ...addresses.map(cleanTarget),
    ...paths.map(cleanTarget).filter((path) => {
      const isPath = isAbsolutePath(path) || path.startsWith('~') || RELATIVE.test(path);
      return !isHttpUrl(path) && isPath && isKnownDocument(path);
    }),
  ];
  return [...new Set(found)].slice(0, limit);
}
