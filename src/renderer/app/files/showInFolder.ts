import { toast } from 'sonner';
import { coreErrorMessage } from '../backend/coreErrorMessage';

/** Shows a file or folder in the system's own file manager, or says why that can't be. */
export function showInFolder(path: string): void {
  dolva.app.showInFolder(path).catch((error: unknown) => {
    toast.error(coreErrorMessage(error));
  });
}
