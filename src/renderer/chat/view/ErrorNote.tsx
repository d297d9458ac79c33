import type { ComponentProps } from 'react';
import { cn } from '../../kit/cn';

/** Shows why something failed, at the place where it failed. */
export function ErrorNote({ className, ...rest }: ComponentProps<'p'>) {
  return (
    <p
      className={cn(
        'selectable rounded-lg bg-danger-soft px-3 py-2 text-base text-danger [overflow-wrap:anywhere]',
        className,
      )}
      {...rest}
    />
  );
}
