import { fileUrlToPath } from '../../app/explorer/paths';
import { openInApp } from '../../app/files/OpenInAppButton';
import { openExternal } from '../../app/files/openExternal';
import { isHttpUrl } from '../../app/tabs/tabKinds';

/** In the system's browser, or a file in the program that it belongs to. */
export function openOutside(address: string, src = address): void {
  if (isHttpUrl(address)) openExternal(address);
  else void openInApp(fileUrlToPath(address) ?? src);
}
