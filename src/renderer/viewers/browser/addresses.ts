import { searchAddress } from '../../../shared/searchAddress';
import { fileUrlToPath, isAbsolutePath } from '../../app/files/paths';
import { isHttpUrl } from '../../app/tabs/tabKinds';

/** Returns the address of a local path or a path on a network share. */
function toFileUrl(path: string): string {
  const encoded = encodeURI(path.replaceAll('\\', '/')).replaceAll('#', '%23').replaceAll('?', '%3F');
  if (encoded.startsWith('//')) return `file:${encoded}`;
  return encoded.startsWith('/') ? `file://${encoded}` : `file:///${encoded}`;
}

/** Returns the address from which the source of a tab is loaded. */
export function browserSource(source: string): string {
  return isHttpUrl(source) || /^(?:file|about):/i.test(source) ? source : toFileUrl(source);
}

/** Returns the text for the address field, which shows files by their paths. */
export function displayAddress(address: string): string {
  return fileUrlToPath(address) ?? address;
}

/** Returns the name of a page without a title, such as a PDF file: the name of its file or folder, or else its host. */
export function nameOfPage(address: string): string {
  if (!URL.canParse(address)) return address;
  const { pathname, host } = new URL(address);
  const name = pathname.split('/').findLast(Boolean) ?? host;
  try {
    return decodeURIComponent(name);
  } catch {
    return name;
  }
}

const END = '(?=[/?#]|$)';
const LOCAL_HOST = new RegExp(`^(?:localhost|\\d{1,3}(?:\\.\\d{1,3}){3})(?::\\d+)?${END}`, 'i');
const HOST = new RegExp(`^[^\\s/?#]+\\.[a-z]{2,}(?::\\d+)?${END}\\S*$`, 'i');

/**
 * Returns the address for the text of the address field: the address itself, a file or a search. Returns null
 * if the text is empty.
 */
export function normalizeAddress(text: string, webSearch: string): string | null {
  const wanted = text.trim();
  if (wanted === '') return null;
  if (isAbsolutePath(wanted)) return toFileUrl(wanted);
  if (/^(?:https?|file|about):/i.test(wanted)) return wanted;
  if (LOCAL_HOST.test(wanted)) return `http://${wanted}`;
  if (HOST.test(wanted)) return `https://${wanted}`;
  return searchAddress(webSearch, wanted);
}
