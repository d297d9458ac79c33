import type { ComponentProps } from 'react';
import { cn } from '../cn';

/** A single-line text field. */
export function GlassInput({ className, type = 'text', ...rest }: ComponentProps<'input'>) {
  return (
    <input
      type={type}
      data-slot="glass-input"
      className={cn('field h-8 w-full min-w-0 px-2.5 text-base', className)}
      {...rest}
    />
  );
}

export function GlassTextarea({ className, ...rest }: ComponentProps<'textarea'>) {
  return (
    <textarea
      data-slot="glass-textarea"
      className={cn('field block min-h-16 w-full resize-y px-2.5 py-1.5 text-base', className)}
      {...rest}
    />
  );
}
