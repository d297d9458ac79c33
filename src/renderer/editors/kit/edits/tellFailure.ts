import { type ExternalToast, toast } from 'sonner';
import type { Owner } from '../../../../shared/lifecycle';

/**
 * Tells what went wrong. An offer to do something about it goes with its document, which it would change: nobody
 * would see that any more.
 */
export function tellFailure(document: Owner, message: string, options: ExternalToast): void {
  if (document.ended || !options.action) {
    toast.error(message, { ...options, action: undefined });
    return;
  }
  const notice = toast.error(message, options);
  document.own(() => toast.dismiss(notice));
}
