import { DolvaMark } from './logo';

/** For a whole panel that loads: the mark drawing itself again and again. */
export function Spinner({ size = 32 }: { readonly size?: number }) {
  return (
    <span role="status" aria-label="Loading" className="inline-flex">
      <DolvaMark size={size} draw loop holdMs={600} restless />
    </span>
  );
}
