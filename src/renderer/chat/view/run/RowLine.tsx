import { ChevronRight } from 'lucide-react';
import type { ReactNode } from 'react';
import { cn } from '../../../kit/cn';
import { BusyRing } from '../../../kit/loading/BusyRing';

export interface RowLineProps {
  readonly icon: ReactNode;
  /** The main text, on one line. It is shortened first if there is not enough room. */
  readonly text: ReactNode;
  readonly title?: string;
  readonly running?: boolean;
  readonly nested?: boolean;
  /** Whether the chevron is hidden until the pointer or the focus is on the line. */
  readonly quiet?: boolean;
  readonly open?: boolean;
  /** Called when the user expands or collapses the line. If it is missing, the line can't be expanded. */
  readonly onToggle?: () => void;
  /** Remarks after the text, in a lighter colour. */
  readonly children?: ReactNode;
}

/** A line in the steps of an agent. */
export function RowLine({
  icon,
  text,
  title,
  running = false,
  nested = false,
  quiet = false,
  open = false,
  onToggle,
  children,
}: RowLineProps) {
  const look = cn(
    'group/line focus-inset -mx-1.5 flex min-w-0 items-center gap-2 rounded-sm px-1.5 text-left text-base text-ink-3',
    nested ? 'min-h-6' : 'min-h-row',
  );
  const content = (
    <>
      <span className="flex w-4 shrink-0 justify-center">{icon}</span>
      <span className="min-w-0 truncate">{text}</span>
      {children}
      {running && (
        <span role="img" aria-label="Running" className="flex shrink-0">
          <BusyRing className="size-3 border-[1.5px]" />
        </span>
      )}
    </>
  );
  if (!onToggle) {
    return (
      <div className={look} title={title}>
        {content}
      </div>
    );
  }
  return (
    <button
      type="button"
      title={title}
      aria-expanded={open}
      className={cn(look, 'w-[calc(100%+0.75rem)] hover:text-ink-2', open && 'text-ink-2')}
      onClick={onToggle}
    >
      {content}
      <ChevronRight
        className={cn(
          '-ml-0.5 size-3.5 shrink-0 transition-[rotate,opacity]',
          open && 'rotate-90',
          quiet && !open && 'opacity-0 group-hover/line:opacity-100 group-focus-visible/line:opacity-100',
        )}
      />
    </button>
  );
}

/** A remark such as "· failed". */
export function LineRemark({ children }: { readonly children: ReactNode }) {
  return <span className="shrink-0">{children}</span>;
}
