import { cn } from '../cn';

/** A placeholder for content that is loading. It should have the size of that content. */
export function Skeleton({ className }: { readonly className?: string }) {
  return (
    <div
      data-slot="skeleton"
      aria-hidden="true"
      className={cn('animate-pulse rounded-md bg-accent-soft', className)}
    />
  );
}
