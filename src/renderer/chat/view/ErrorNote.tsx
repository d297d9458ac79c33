import type { ComponentProps } from 'react';
import { cn } from '../../kit/cn';

/** Why something went wrong, where it went wrong. */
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
