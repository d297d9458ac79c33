import { isAbsolutePath } from '../explorer/paths';
import { isHttpUrl, isKnownDocument } from './tabKinds';
import { cleanTarget } from './targets';

const ADDRESS = /https?:\/\/[^\s"'`<>)\]]+/gi;
/** A path from its first separator on, or a bare file name; both end before whatever closes a sentence. */
const PATH = /(?:(?:~|[a-z]:)?[/\\][^\s"'`<>|*?]+|[^\s"'`<>|*?/\\]+\.[a-z\d]{1,6})(?=[\s"'`<>)\],.;:]|$)/gi;
const BARE_NAME = /^[\w.-]+\.[a-z\d]{1,6}$/i;

/** The web addresses and files that a text names, addresses first. */
export function findFileReferences(text: string, limit = 8): readonly string[] {
  const addresses = text.match(ADDRESS) ?? [];
  const paths = text.replace(ADDRESS, ' ').match(PATH) ?? [];
  const found = [
    ...addresses.map(cleanTarget),
    ...paths.map(cleanTarget).filter((path) => {
      const isPath = isAbsolutePath(path) || path.startsWith('~') || BARE_NAME.test(path);
      return !isHttpUrl(path) && isPath && isKnownDocument(path);
    }),
  ];
  return [...new Set(found)].slice(0, limit);
}
