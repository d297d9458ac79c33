import type { CSSProperties } from 'react';
import { Toaster, type ToasterProps } from 'sonner';

const COLOURS = {
  '--normal-bg': 'var(--raised)',
  '--normal-border': 'var(--line)',
  '--normal-text': 'var(--ink)',
  '--border-radius': '9px',
  fontFamily: 'inherit',
} as CSSProperties; // React's type doesn't allow custom properties.

/**
 * Shows the toasts of the page, and must be rendered only once. Call `toast` of sonner to add one. Their place is
 * in `styles.css`.
 */
export function AppToaster(props: Omit<ToasterProps, 'style'>) {
  return (
    <Toaster
      position="bottom-right"
      gap={8}
      style={COLOURS}
      toastOptions={{
        classNames: {
          // An open dialog disables the pointer for the whole body, but toasts must stay usable.
          toast: 'pointer-events-auto! w-full! items-start! gap-2! p-3! text-base! shadow-md!',
          icon: 'mt-0.5!',
          // Responses of other programs can be long.
          content: 'max-h-36 overflow-y-auto',
          title: 'font-normal! selectable',
          description: 'text-ink-2!',
          success: '[&_[data-icon]]:text-success',
          error: '[&_[data-icon]]:text-danger',
          warning: '[&_[data-icon]]:text-warning',
          info: '[&_[data-icon]]:text-info',
        },
      }}
      {...props}
    />
  );
}
