import type { ReactNode } from 'react';

/** Shows variants of a piece side by side, with a common label. */
export function Row({ label, children }: { readonly label?: string; readonly children: ReactNode }) {
  return (
    <div className="mb-3 flex items-center gap-4">
      {label && <span className="w-24 shrink-0 text-ink-3 text-sm">{label}</span>}
      {children}
    </div>
  );
}
