import { toast } from 'sonner';
import type { Owner } from '../../../../shared/lifecycle';
import { samePath } from '../../../app/explorer/paths';
import { activeTabOf, EditorTabsStore, openFilesOf } from '../../../app/tabs/EditorTabsStore';

export interface FailedEdit {
  /** Ends with the document's tab. */
  readonly document: Owner;
  readonly src: string;
  /** What the user calls the edit. The notice begins with it. */
  readonly label?: string;
}

export interface FailureOptions {
  readonly kind?: 'error' | 'warning';
  readonly action?: { readonly label: string; readonly onClick: () => void };
  /** Time in ms. */
  readonly duration?: number;
  readonly closeButton?: boolean;
}

/**
 * Tells the user why an edit was refused or not sent. The notice shows only while its document is in front, because
 * what it offers changes that document. It comes back with the document until the user has answered it.
 */
export function tellFailure(
  { document, src, label = '' }: FailedEdit,
  reason: string,
  { kind = 'error', action, ...options }: FailureOptions = {},
): void {
  const message = reason.startsWith(label) ? reason : `${label}: ${reason}`;
  if (document.ended) {
    toast[kind](message, options);
    return;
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
    // Hiding a notice dismisses it as well.
    const closeIfShown = () => shown === id && close();
    const onClick = () => {
      close();
      action?.onClick();
    };
    toast[kind](message, {
      ...options,
      id,
      onDismiss: closeIfShown,
      onAutoClose: closeIfShown,
      ...(action && { action: { label: action.label, onClick } }),
    });
  };
  const stopFollowing = EditorTabsStore.subscribe(follow);
  document.own(() => {
    if (shown !== null && action) toast.dismiss(shown);
    close();
  });
  follow();
}

/** A document without a tab of its own, such as one that was renamed, counts as in front. */
function isInFront(src: string): boolean {
  const tabs = EditorTabsStore.getState();
  const isOpen = openFilesOf(tabs).some((file) => samePath(file, src));
  return !isOpen || samePath(activeTabOf(tabs)?.src ?? '', src);
}
