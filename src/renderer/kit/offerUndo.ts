import { toast } from 'sonner';
import { toastButton } from './toastButton';

const shown = new Set<string | number>();

/** Shows what the user has just done, with a button that undoes it. */
export function offerUndo(message: string, undo: () => void): void {
  const id = toast.message(message, toastButton('Undo', undo));
  shown.add(id);
}

/** Closes all offers to undo something. The next user must not see them. */
export function closeUndoOffers(): void {
  for (const id of shown) toast.dismiss(id);
  shown.clear();
}
