import type { CSSProperties } from 'react';

export const ROW_HEIGHT = 24;

const STEP = 12;

/**
 * Returns the style that positions a row. A translation is used instead of `top`, so that scrolling doesn't
 * repaint the content.
 */
export function placeOfRow(row: number, depth: number, inset = 0): CSSProperties {
  return {
    top: 0,
    translate: `0 ${row * ROW_HEIGHT}px`,
    height: ROW_HEIGHT,
    paddingLeft: 8 + depth * STEP + inset,
  };
}

/** Thin lines that show the nesting level while the pointer is over the tree. */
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
