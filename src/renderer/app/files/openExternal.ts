import { toast } from 'sonner';
import { coreErrorMessage } from '../backend/coreErrorMessage';

/** Opens an address in the program that the system has for it, or says why that can't be. */
export function openExternal(address: string): void {
  dolva.app.openExternal(address).catch((error: unknown) => {
    toast.error(coreErrorMessage(error));
  });
}
