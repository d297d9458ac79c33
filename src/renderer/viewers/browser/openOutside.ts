import { openInApp } from '../../app/files/OpenInAppButton';
import { openExternal } from '../../app/files/openExternal';
import { fileUrlToPath } from '../../app/files/paths';
import { isHttpUrl } from '../../app/tabs/tabKinds';

/** Opens an address in the system's browser, or a file in its default program. */
export function openOutside(address: string, src = address): void {
  if (isHttpUrl(address)) openExternal(address);
  else void openInApp(fileUrlToPath(address) ?? src);
}
