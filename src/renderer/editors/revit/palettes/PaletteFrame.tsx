import { ChevronDown, Pin } from 'lucide-react';
import type { ReactNode } from 'react';

export interface PaletteFrameProps {
  /** Shown at the end of the header. */
  readonly status: ReactNode;
  readonly selector: ReactNode;
  readonly scope: { readonly text: string; readonly title?: string; readonly pinned?: boolean };
  readonly apply: { readonly title: string; readonly onPress: (() => void) | null };
  readonly children: ReactNode;
}

const BUTTON =
  'h-5.5 shrink-0 rounded-sm border border-line-strong px-2 not-disabled:hover:bg-hover disabled:opacity-50';

/** Frame of the Properties palette, used for selected elements and for new ones. */
export function PaletteFrame({ status, selector, scope, apply, children }: PaletteFrameProps) {
  return (
    <section aria-label="Properties" className="flex h-full min-h-0 flex-col text-xs">
      <header className="flex h-6 shrink-0 items-center gap-2 border-line border-b bg-sunken px-2">
        <h3 className="shrink-0 font-semibold">Properties</h3>
        <span className="flex min-w-0 flex-1 items-center justify-end gap-1.5">{status}</span>
      </header>
      {selector}
      <div className="flex shrink-0 items-center gap-1.5 border-line border-b px-2 py-1">
        <span
          title={scope.title}
          className="flex h-5.5 min-w-0 flex-1 items-center gap-1 rounded-sm border border-line-strong px-1.5"
        >
          {scope.pinned && <Pin aria-label="Pinned" className="size-3 shrink-0" />}
          <span className="min-w-0 flex-1 truncate">{scope.text}</span>
          <ChevronDown aria-hidden="true" className="size-3 shrink-0 text-ink-3" />
        </span>
        <button type="button" disabled title="Edit Type (coming soon)" className={BUTTON}>
          Edit Type
        </button>
      </div>
      <div className="min-h-0 flex-1 overflow-y-auto">{children}</div>
      <footer className="flex h-7 shrink-0 items-center justify-between border-line border-t px-2">
        <span className="truncate text-ink-3">Properties help</span>
        <button
          type="button"
          title={apply.title}
          disabled={!apply.onPress}
          className={BUTTON}
          onClick={() => apply.onPress?.()}
        >
          Apply
        </button>
      </footer>
    </section>
  );
}
