import { toast } from 'sonner';
import { coreErrorMessage } from '../backend/coreErrorMessage';

/** Shows a file or folder in the system's file manager, and shows an error if this fails. */
export function showInFolder(path: string): void {
  dolva.app.showInFolder(path).catch((error: unknown) => {
    toast.error(coreErrorMessage(error));
  });
}
