import { toast } from 'sonner';
import { coreErrorMessage } from '../backend/coreErrorMessage';

/** Opens a URL in the system's default program, and shows an error if this fails. */
export function openExternal(address: string): void {
  dolva.app.openExternal(address).catch((error: unknown) => {
    toast.error(coreErrorMessage(error));
  });
}
