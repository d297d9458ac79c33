import { decodedPart } from '../../../../shared/decodedPart';
import { isHttpUrl } from '../../../app/tabs/tabKinds';
import { mapProse } from './mapProse';

/** Matches inline code, or the end of a link with its target. File names may contain parentheses. */
const CODE_OR_TARGET = /(`+)[^`].*?\1|\]\(((?:[^()]|\([^()]*\)){1,1000})\)/g;
/** Matches a path that contains spaces, and an optional title after it. */
const SPACED_PATH = /^([^<>\s"](?=[^"]*[/\\.])[^<>"]*\s[^<>"]*?)(\s+"[^"]*")?$/;

/**
 * Adds the angle brackets that Markdown requires around paths with spaces, which language models often omit.
 */
export function markSpacedPaths(text: string): string {
  return mapProse(text, (line) =>
    line.replace(CODE_OR_TARGET, (whole, _code, target = '') => {
      const [, path, title = ''] = SPACED_PATH.exec(target) ?? [];
      return path ? `](<${path}>${title})` : whole;
    }),
  );
}

/** Whether a target is relative to the folder of its text. */
export function isRelativeFileLink(link: string): boolean {
  const target = link.trim();
  return target !== '' && !/^(?:#|~|[/\\]|[a-z][a-z\d+.-]*:)/i.test(target);
}

/** Removes the line number that language models add to a file, as in "notes.txt:12" or "notes.txt#L12". */
export function withoutLine(link: string): string {
  return isHttpUrl(link)
    ? link
    : link.replace(/(\.[a-z\d]{1,8})(?::\d+(?:[:-]\d+)?|#L\d+(?:-L?\d+)?)$/i, '$1');
}

/** Returns the target of a link. The parser encodes the spaces and umlauts of a path as in a web address. */
export function linkTarget(link: string): string {
  return /^[a-z][a-z\d+.-]+:/i.test(link) ? link : decodedPart(link);
}

/** Resolves a relative link against a folder, and removes its query and fragment, except for a page number. */
export function resolveRelativeLink(base: string, link: string): string {
  const [page = ''] = /#page=\d+$/i.exec(link.trim()) ?? [];
  const target = link.trim().replace(/[?#].*$/s, '');
  if (!isRelativeFileLink(target)) return linkTarget(target) + page;
  const parts = base.replace(/[/\\]+$/, '').split(/[/\\]/);
  for (const part of target.split('/')) {
    if (part === '' || part === '.') continue;
    if (part !== '..') parts.push(decodedPart(part));
    else if (parts.length > 1) parts.pop();
  }
  return parts.join(base.includes('\\') && !base.includes('/') ? '\\' : '/') + page;
}
