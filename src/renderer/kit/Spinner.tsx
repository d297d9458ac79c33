import { DolvaMark } from './logo';

/** Shows that a whole panel is loading: the logo draws itself repeatedly. */
export function Spinner({ size = 32 }: { readonly size?: number }) {
  return (
    <span role="status" aria-label="Loading" className="inline-flex">
      <DolvaMark size={size} draw loop holdMs={600} restless />
    </span>
  );
}
