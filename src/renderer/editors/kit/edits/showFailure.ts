import { toast } from 'sonner';
import type { Owner } from '../../../../shared/lifecycle';
import { EditorTabsStore, fileTabId } from '../../../app/tabs/EditorTabsStore';
import { toastButton } from '../../../kit/notices/toastButton';
import { fileNameOf } from '../../../kit/text/text';

export interface FailedEdit {
  /** Ends when the document's tab is closed. Offers to repeat the edit end with it. */
  readonly document: Owner;
  readonly src: string;
  /** Name of the edit, with which the message begins. */
  readonly label?: string;
}

export interface FailureOptions {
  readonly kind?: 'error' | 'warning';
  /** Id of the toast. A later message with the same id replaces it. */
  readonly id?: string;
  readonly action?: { readonly label: string; readonly onClick: () => void };
  /** Time in ms for which the toast is visible. */
  readonly duration?: number;
}

/**
 * Tells the user why an edit was refused or not sent. The message names the document, because another one may be
 * active by now.
 */
export function showFailure(
  { document, src, label = '' }: FailedEdit,
  reason: string,
  { kind = 'error', id = crypto.randomUUID(), action, ...options }: FailureOptions = {},
): void {
  const message = reason.startsWith(label) ? reason : `${label}: ${reason}`;
  const onClick = () => {
    // The action may ask a question in the document.
    EditorTabsStore.getState().setActive(fileTabId(src));
    action?.onClick();
  };
  toast[kind](message, {
    description: fileNameOf(src),
    closeButton: true,
    ...(action && !document.ended && toastButton(action.label, onClick)),
    ...options,
    id,
  });
  if (action && !document.ended) document.own(() => void toast.dismiss(id));
}
