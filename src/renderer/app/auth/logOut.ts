import { toast } from 'sonner';
import { userErrorMessage } from '../backend/userErrorMessage';
import { AuthStore } from './AuthStore';

/** Signs the user out from a menu. Does nothing without a session. */
export async function logOut(): Promise<void> {
  const { session, signOut } = AuthStore.getState();
  if (!session) return;
  try {
    await signOut();
  } catch (error) {
    toast.error('You are signed out on this computer, but the sign-in service could not be notified.', {
      description: userErrorMessage(error),
    });
  }
}
