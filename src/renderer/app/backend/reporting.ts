import { toast } from 'sonner';
import { coreErrorMessage } from './coreErrorMessage';
import { userErrorMessage } from './userErrorMessage';

/** Tells the user when the change fails, and never rejects. */
export async function reporting(change: Promise<unknown>): Promise<void> {
  try {
    await change;
  } catch (error) {
    toast.error(coreErrorMessage(userErrorMessage(error)));
  }
}
