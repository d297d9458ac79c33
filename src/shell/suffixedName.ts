import { parse } from 'node:path';

/** Maximum length of a file name on most disks. Some count characters instead, which are never more. */
const MAX_NAME_BYTES = 255;

/** Returns a file name with a suffix before its extension, such as "plan (2).pdf". Shortens it if it is too long. */
export function suffixedName(fileName: string, suffix: string): string {
  const { name, ext } = parse(fileName);
  const characters = [...name];
  const suffixed = () => `${characters.join('')}${suffix}${ext}`;
  while (characters.length > 0 && Buffer.byteLength(suffixed()) > MAX_NAME_BYTES) characters.pop();
  return suffixed();
}
