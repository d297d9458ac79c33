import { cn } from '../cn';

/** A small spinning ring for buttons and rows. Whole panels show the `Spinner`. */
export function BusyRing({ className }: { readonly className?: string }) {
  return (
    <span
      aria-hidden="true"
      className={cn(
        'inline-block size-4 animate-spin rounded-full border-2 border-current border-r-transparent opacity-70',
        className,
      )}
    />
  );
}
