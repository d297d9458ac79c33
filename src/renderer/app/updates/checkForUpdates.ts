import { toast } from 'sonner';
import { toastButton } from '../../kit/notices/toastButton';
import { AppInfoStore } from '../info/AppInfoStore';
import { UpdateStore } from './UpdateStore';

const FAILED = 'Could not check for updates.';

/** Checks for updates at the user's request and shows the result as a toast. */
export async function checkForUpdates(): Promise<void> {
  // Each result replaces the same toast.
  const id = toast.loading('Checking for updates…');
  const state = await dolva.updates.check().catch(() => null);
  if (!state) {
    toast.error(FAILED, { id });
    return;
  }
  const { setHiddenFor, install } = UpdateStore.getState();
  const name = state.version ? `Dolva ${state.version}` : 'The update';
  switch (state.phase) {
    case 'upToDate': {
      const running = AppInfoStore.getState().info?.app_version;
      toast.success('Dolva is up to date', { id, description: running && `You're on ${running}.` });
      break;
    }
    case 'available':
    case 'downloading':
      setHiddenFor(null);
      toast.message(`Downloading ${name}…`, {
        id,
        description: 'Restart Dolva when it is ready to install it.',
      });
      break;
    case 'downloaded':
      toast.success(`${name} is ready`, { id, ...toastButton('Restart', install) });
      break;
    case 'error':
      toast.error(FAILED, { id, description: state.message });
      break;
    default:
      toast.message('Updates are checked in the installed app only.', { id });
  }
}
