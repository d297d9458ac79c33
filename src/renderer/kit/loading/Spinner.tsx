import { DolvaMark } from '../logo/logo';

/**
 * Shows that a whole panel is loading: the logo draws itself repeatedly. It appears after a short delay, so
 * that switching between documents doesn't flash.
 */
export function Spinner({ size = 32 }: { readonly size?: number }) {
  return (
    <span
      role="status"
      aria-label="Loading"
      className="inline-flex animate-fade-in [animation-delay:150ms] [animation-fill-mode:backwards]"
    >
      <DolvaMark size={size} draw loop holdMs={600} restless />
    </span>
  );
}
