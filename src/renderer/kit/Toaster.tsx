import type { CSSProperties } from 'react';
import { Toaster, type ToasterProps } from 'sonner';

const COLOURS = {
  '--normal-bg': 'var(--raised)',
  '--normal-border': 'var(--line)',
  '--normal-text': 'var(--ink)',
  '--border-radius': '9px',
  fontFamily: 'inherit',
} as CSSProperties; // React's type has no custom properties.

export interface AppToasterProps extends Omit<ToasterProps, 'style'> {
  /** In pixels, where there is less room than usual. */
  readonly width?: number;
}

/** Stands once in a page. Toasts are raised anywhere with `toast` of sonner. */
export function AppToaster({ width, ...rest }: AppToasterProps) {
  return (
    <Toaster
      position="bottom-right"
      gap={8}
      style={width === undefined ? COLOURS : ({ ...COLOURS, '--width': `${width}px` } as CSSProperties)}
      toastOptions={{
        classNames: {
          // An open dialog takes pointer input from the whole body; toasts stay within reach.
          toast: 'pointer-events-auto! items-start! gap-2! p-3! text-base! shadow-md!',
          icon: 'mt-0.5!',
          // What another program answered can be long.
          content: 'max-h-36 overflow-y-auto',
          title: 'font-normal! selectable',
          description: 'text-ink-2!',
          success: '[&_[data-icon]]:text-success',
          error: '[&_[data-icon]]:text-danger',
          warning: '[&_[data-icon]]:text-warning',
          info: '[&_[data-icon]]:text-info',
        },
      }}
      {...rest}
    />
  );
}
