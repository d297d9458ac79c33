import { cn } from './cn';

/** Stands in for content that loads; give it the size of that content. */
export function Skeleton({ className }: { readonly className?: string }) {
  return (
    <div
      data-slot="skeleton"
      aria-hidden="true"
      className={cn('animate-pulse rounded-md bg-accent-soft', className)}
    />
  );
}
