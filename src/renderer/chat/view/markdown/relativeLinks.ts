import { decodedPart } from '../../../../shared/decodedPart';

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
