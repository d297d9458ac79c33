import { toast } from 'sonner';
import { toastButton } from './toastButton';

const shown = new Set<string | number>();

/** Shows what the user has just done, with a button that undoes it. */
export function offerUndo(message: string, undo: () => void): void {
  closeAtSignOut(toast.message(message, toastButton('Undo', undo)));
}

/** Makes a toast close when the user signs out. The next user must not see what it offers. */
export function closeAtSignOut(toastId: string | number): void {
  shown.add(toastId);
}

/** Closes all toasts that offer something only to the user who signs out. */
export function closeUserToasts(): void {
  for (const id of shown) toast.dismiss(id);
  shown.clear();
}
