import { toast } from 'sonner';
import { coreErrorMessage } from './coreErrorMessage';
import { userErrorMessage } from './userErrorMessage';

/** Shows an error message if the change fails. Never rejects. */
export async function reporting(change: Promise<unknown>): Promise<void> {
  try {
    await change;
  } catch (error) {
    toast.error(coreErrorMessage(userErrorMessage(error)));
  }
}
