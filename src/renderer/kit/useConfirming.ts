import { type MouseEvent, type ReactNode, useState } from 'react';
import { flushSync } from 'react-dom';

/** What a dialog asks before an action. */
export interface ConfirmProps {
  readonly open: boolean;
  onOpenChange(open: boolean): void;
  readonly title: ReactNode;
  readonly description?: ReactNode;
  readonly confirmLabel?: string;
  readonly destructive?: boolean;
  /** Reports its own failures. When it throws, the dialog stays open for another try. */
  onConfirm(): void | Promise<void>;
}

/** Runs what a dialog has asked about: it stays open, and can't be left, until that is done. */
export function useConfirming({ onOpenChange, onConfirm }: Pick<ConfirmProps, 'onOpenChange' | 'onConfirm'>) {
  const [busy, setBusy] = useState(false);

  async function confirm({ currentTarget: button }: MouseEvent<HTMLElement>): Promise<void> {
    setBusy(true);
    try {
      await onConfirm();
      onOpenChange(false);
    } catch {
      // Told to the user by the action itself. While it was disabled, the button could not keep the focus.
      flushSync(() => setBusy(false));
      button.focus();
    } finally {
      setBusy(false);
    }
  }

  return { busy, confirm, changeOpen: (open: boolean) => !busy && onOpenChange(open) };
}
