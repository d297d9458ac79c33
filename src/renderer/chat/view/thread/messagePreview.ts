import { findMention } from '../../client/session/composer/movedFiles';
import type { NamedFile } from './mentions';

const PREVIEW_CHARACTERS = 500;

/**
 * Returns the beginning of a long message, or null if the whole message is shown. A file that the text
 * mentions is never cut.
 */
export function messagePreview(text: string, files: readonly NamedFile[] = []): string | null {
  // Split by code point, so that no character is cut in half.
  const characters = [...text];
  if (characters.length <= PREVIEW_CHARACTERS) return null;
  const cut = characters.slice(0, PREVIEW_CHARACTERS).join('').length;
  const places = files.flatMap(({ local_path }) => findMention(text, local_path) ?? []);
  const end = places.find(({ from, to }) => from < cut && cut < to)?.to ?? cut;
  return end < text.length ? `${text.slice(0, end).trimEnd()}…` : null;
}
