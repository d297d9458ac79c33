import { fileUrlToPath } from '../../app/explorer/names/paths';
import { openInApp } from '../../app/files/OpenInAppButton';
import { openExternal } from '../../app/files/openExternal';
import { isHttpUrl } from '../../app/tabs/tabKinds';

/** Opens an address in the system's browser, or a file in its default program. */
export function openOutside(address: string, src = address): void {
  if (isHttpUrl(address)) openExternal(address);
  else void openInApp(fileUrlToPath(address) ?? src);
}
