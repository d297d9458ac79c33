import { fileUrlToPath } from '../../app/explorer/paths';
import { openInApp } from '../../app/files/OpenInAppButton';
import { isHttpUrl } from '../../app/tabs/tabKinds';

/** In the system's browser, or a file in the program that it belongs to. */
export function openOutside(address: string, src = address): void {
  if (isHttpUrl(address)) void dolva.app.openExternal(address);
  else void openInApp(fileUrlToPath(address) ?? src);
}
