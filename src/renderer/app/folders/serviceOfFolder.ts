import { toast } from 'sonner';
import { buildSettings, isServiceLocal } from '../buildSettings';
import { keptSettings } from '../settings/keptSettings';
import { readTextsByKey } from './readTextsByKey';

/** Host of the service at which each folder was linked to a project last, keyed by the key of the folder. */
const KEPT = keptSettings({ services: ['folder.services', readTextsByKey] });
const LOCAL = 'local';

/**
 * Remembers that a folder is linked to a project at the current service. If it was at another service before,
 * tells the user that the earlier chats are there.
 */
export async function rememberService(folderKey: string): Promise<void> {
  const current = isServiceLocal() ? LOCAL : new URL(buildSettings().backendBase).host;
  let former: string | undefined;
  await KEPT.change('services', (services) => {
    former = services[folderKey];
    return former === current ? services : { ...services, [folderKey]: current };
  });
  if (former === undefined || former === current) return;
  toast.message('This project’s earlier chats are at another service.', {
    description:
      former === LOCAL
        ? 'They are in the local service on this computer, which Dolva used before.'
        : `They are at ${former}, which Dolva used before.`,
    duration: Number.POSITIVE_INFINITY,
    closeButton: true,
  });
}
