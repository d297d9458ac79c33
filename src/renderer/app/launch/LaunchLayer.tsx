import type { ComponentProps } from 'react';
import { cn } from '../../kit/cn';

export const LAUNCH_BACKGROUND = '#131217';

/** Full-window layer of the launch sequence. The window can still be moved by its upper edge. */
export function LaunchLayer({ className, children, ...rest }: ComponentProps<'div'>) {
  return (
    <div className={cn('fixed inset-0 overflow-hidden', className)} {...rest}>
      {children}
      <div className="absolute inset-x-0 top-0 h-titlebar [app-region:drag]" />
    </div>
  );
}
