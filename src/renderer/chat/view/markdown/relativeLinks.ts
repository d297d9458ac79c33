import { decodedPart } from '../../../../shared/decodedPart';
import { mapProse } from './mapProse';

/** Code within a line, or the end of a link with its target. Names of files may have parentheses. */
const CODE_OR_TARGET = /(`+)[^`].*?\1|\]\(((?:[^()]|\([^()]*\)){1,1000})\)/g;
/** A path with a blank, and maybe a title after it. */
const SPACED_PATH = /^([^<>\s"](?=[^"]*[/\\.])[^<>"]*\s[^<>"]*?)(\s+"[^"]*")?$/;

/** Puts paths with blanks between the signs that Markdown wants around them, and that models leave out. */
export function markSpacedPaths(text: string): string {
  return mapProse(text, (line) =>
    line.replace(CODE_OR_TARGET, (whole, _code, target = '') => {
      const [, path, title = ''] = SPACED_PATH.exec(target) ?? [];
      return path ? `](<${path}>${title})` : whole;
    }),
  );
}

/** A target that is told from the folder of the text it stands in. */
export function isRelativeFileLink(link: string): boolean {
  const target = link.trim();
  return target !== '' && !/^(?:#|~|[/\\]|[a-z][a-z\d+.-]*:)/i.test(target);
}

/** What a link means: the parser writes the blanks and umlauts of a path as those of an address. */
export function linkTarget(link: string): string {
  return /^[a-z][a-z\d+.-]+:/i.test(link) ? link : decodedPart(link);
}

/** Joins a relative link with the folder it is told from; any other link only loses query and fragment. */
export function resolveRelativeLink(base: string, link: string): string {
  const target = link.trim().replace(/[?#].*$/s, '');
  if (!isRelativeFileLink(target)) return linkTarget(target);
  const parts = base.replace(/[/\\]+$/, '').split(/[/\\]/);
  for (const part of target.split('/')) {
    if (part === '' || part === '.') continue;
    if (part !== '..') parts.push(decodedPart(part));
    else if (parts.length > 1) parts.pop();
  }
  return parts.join(base.includes('\\') && !base.includes('/') ? '\\' : '/');
}
