import type { ReactNode } from 'react';

/** Shows the chat panel at its minimum, its usual and a large width. */
export function Widths({
  children,
  height = 780,
}: {
  readonly children: ReactNode;
  readonly height?: number;
}) {
  return (
    <div className="flex items-start gap-5">
      {[340, 420, 640].map((width) => (
        <div
          key={width}
          className="shrink-0 overflow-hidden rounded-xl border border-line bg-surface"
          style={{ width, height }}
        >
          {children}
        </div>
      ))}
    </div>
  );
}
