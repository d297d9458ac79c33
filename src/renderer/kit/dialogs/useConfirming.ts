import { type MouseEvent, type ReactNode, useState } from 'react';
import { flushSync } from 'react-dom';

/** A question that a dialog asks before an action. */
export interface ConfirmProps {
  readonly open: boolean;
  onOpenChange(open: boolean): void;
  readonly title: ReactNode;
  readonly description?: ReactNode;
  readonly confirmLabel?: string;
  readonly destructive?: boolean;
  /**
   * Runs the action, which reports its own errors. If it throws, the dialog stays open so that the user can
   * try again.
   */
  onConfirm(): void | Promise<void>;
}

/**
 * Runs the action that a dialog has asked about. The dialog can't be closed until the action has finished.
 */
export function useConfirming({ onOpenChange, onConfirm }: Pick<ConfirmProps, 'onOpenChange' | 'onConfirm'>) {
  const [busy, setBusy] = useState(false);

  async function confirm({ currentTarget: button }: MouseEvent<HTMLElement>): Promise<void> {
    setBusy(true);
    try {
      await onConfirm();
      onOpenChange(false);
    } catch {
      // The action has reported the error itself. The button lost the focus while it was disabled.
      flushSync(() => setBusy(false));
      button.focus();
    } finally {
      setBusy(false);
    }
  }

  return { busy, confirm, changeOpen: (open: boolean) => !busy && onOpenChange(open) };
}
