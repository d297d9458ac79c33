import { toast } from 'sonner';
import { closeAtSignOut } from '../../kit/notices/offerUndo';
import { buildSettings, isServiceLocal } from '../buildSettings';
import { keptSettings } from '../settings/keptSettings';
import { readTextsByKey } from './readTextsByKey';

/** Host of the service at which each folder was linked to a project last, keyed by the key of the folder. */
const KEPT = keptSettings({ services: ['folder.services', readTextsByKey] });
const LOCAL = 'local';

/**
 * Remembers that a folder is linked to a project at the current service. Tells the user where the earlier chats
 * are if the folder was at another service before, or if its earlier project is lost.
 */
export async function rememberService(folderKey: string, isProjectLost: boolean): Promise<void> {
  const current = isServiceLocal() ? LOCAL : new URL(buildSettings().backendBase).host;
  let former: string | undefined;
  await KEPT.change('services', (services) => {
    former = services[folderKey];
    return former === current ? services : { ...services, [folderKey]: current };
  });
  const untilClosed = { duration: Number.POSITIVE_INFINITY, closeButton: true };
  if (former !== undefined && former !== current) {
    toast.message('This project’s earlier chats are at another service.', {
      description:
        former === LOCAL
          ? 'They are in the local service on this computer, which Dolva used before.'
          : `They are at ${former}, which Dolva used before.`,
      ...untilClosed,
    });
  } else if (isProjectLost) {
    const id = toast.message('This folder has a new project.', {
      description: 'You can’t open the earlier one: it was deleted, or isn’t shared with you.',
      ...untilClosed,
    });
    // The next user may still have the earlier project.
    closeAtSignOut(id);
  }
}
