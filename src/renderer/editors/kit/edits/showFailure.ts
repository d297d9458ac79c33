import { toast } from 'sonner';
import type { Owner, Stop } from '../../../../shared/lifecycle';
import { samePath } from '../../../app/files/paths';
import { activeTabOf, EditorTabsStore, openFilesOf } from '../../../app/tabs/EditorTabsStore';
import { toastButton } from '../../../kit/notices/toastButton';

export interface FailedEdit {
  /** Ends when the document's tab is closed, or earlier if the edit can't be repeated after that. */
  readonly document: Owner;
  readonly src: string;
  /** Name of the edit, with which the message begins. */
  readonly label?: string;
}

export interface FailureOptions {
  readonly kind?: 'error' | 'warning';
  readonly action?: { readonly label: string; readonly onClick: () => void };
  /** Time in ms for which the toast is visible. */
  readonly duration?: number;
  readonly closeButton?: boolean;
}

/**
 * Shows the user why an edit was refused or not sent. The toast is visible only while its document is active,
 * because its action changes that document. It reappears with the document until the user has responded.
 * Returns a function that closes it.
 */
export function showFailure(
  { document, src, label = '' }: FailedEdit,
  reason: string,
  { kind = 'error', action, ...options }: FailureOptions = {},
): Stop {
  const message = reason.startsWith(label) ? reason : `${label}: ${reason}`;
  if (document.ended) {
    const id = toast[kind](message, options);
    return () => void toast.dismiss(id);
  }
  let shown: string | null = null;
  const close = () => {
    shown = null;
    stopFollowing();
  };
  const follow = () => {
    if (isInFront(src) === (shown !== null)) return;
    if (shown !== null) {
      const hidden = shown;
      shown = null;
      toast.dismiss(hidden);
      return;
    }
    const id = crypto.randomUUID();
    shown = id;
    // Hiding a toast also triggers `onDismiss`, which must not count as a response.
    const closeIfShown = () => shown === id && close();
    const onClick = () => {
      close();
      action?.onClick();
    };
    toast[kind](message, {
      ...(action && toastButton(action.label, onClick)),
      ...options,
      id,
      onDismiss: closeIfShown,
      onAutoClose: closeIfShown,
    });
  };
  const stopFollowing = EditorTabsStore.subscribe(follow);
  const dismiss = () => {
    if (shown !== null) toast.dismiss(shown);
    close();
  };
  document.own(action ? dismiss : close);
  follow();
  return dismiss;
}

/**
 * Whether the document is active. A document without a tab of its own, for example after it was renamed,
 * counts as active.
 */
function isInFront(src: string): boolean {
  const tabs = EditorTabsStore.getState();
  const isOpen = openFilesOf(tabs).some((file) => samePath(file, src));
  return !isOpen || samePath(activeTabOf(tabs)?.src ?? '', src);
}
