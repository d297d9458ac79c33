export const ROW_HEIGHT = 24;

const STEP = 12;

export function indentOf(depth: number): number {
  return 8 + depth * STEP;
}

/** Thin lines that tell the levels apart, only while the pointer is over the tree. */
export function TreeIndent({ depth }: { readonly depth: number }) {
  if (depth === 0) return null;
  return (
    <span
      aria-hidden="true"
      className="absolute inset-y-0 left-[15px] opacity-0 transition-opacity group-hover/tree:opacity-100"
      style={{
        width: depth * STEP,
        background: `repeating-linear-gradient(to right, var(--line) 0 1px, transparent 1px ${STEP}px)`,
      }}
    />
  );
}
