import { searchAddress } from '../../../shared/searchAddress';
import { fileUrlToPath, isAbsolutePath } from '../../app/explorer/paths';
import { isHttpUrl } from '../../app/tabs/tabKinds';

/** A local path, or one of a network share, as an address. */
function toFileUrl(path: string): string {
  const encoded = encodeURI(path.replaceAll('\\', '/')).replaceAll('#', '%23').replaceAll('?', '%3F');
  if (encoded.startsWith('//')) return `file:${encoded}`;
  return encoded.startsWith('/') ? `file://${encoded}` : `file:///${encoded}`;
}

/** What a tab's source is loaded from. */
export function browserSource(source: string): string {
  return isHttpUrl(source) || /^(?:file|about):/i.test(source) ? source : toFileUrl(source);
}

/** As the address field shows it: files by their paths. */
export function displayAddress(address: string): string {
  return fileUrlToPath(address) ?? address;
}

const END = '(?=[/?#]|$)';
const LOCAL_HOST = new RegExp(`^(?:localhost|\\d{1,3}(?:\\.\\d{1,3}){3})(?::\\d+)?${END}`, 'i');
const HOST = new RegExp(`^[^\\s/?#]+\\.[a-z]{2,}(?::\\d+)?${END}\\S*$`, 'i');

/** Where the text of the address field leads: an address, a file, or a search. Null when it is empty. */
export function normalizeAddress(text: string, webSearch: string): string | null {
  const wanted = text.trim();
  if (wanted === '') return null;
  if (isAbsolutePath(wanted)) return toFileUrl(wanted);
  if (/^(?:https?|file|about):/i.test(wanted)) return wanted;
  if (LOCAL_HOST.test(wanted)) return `http://${wanted}`;
  if (HOST.test(wanted)) return `https://${wanted}`;
  return searchAddress(webSearch, wanted);
}
