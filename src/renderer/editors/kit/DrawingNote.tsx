import { TriangleAlert } from 'lucide-react';
import type { ReactNode } from 'react';
import { cn } from '../../kit/cn';

export interface DrawingNoteProps {
  readonly title?: string;
  readonly className?: string;
  readonly children: ReactNode;
}

/** Short note at the edge of a drawing. */
export function DrawingNote({ className, ...rest }: DrawingNoteProps) {
  return (
    <p
      className={cn(
        'pointer-events-auto flex min-h-6 min-w-0 items-center gap-1.5 rounded-full bg-raised px-2.5 text-ink-2 shadow-sm',
        className,
      )}
      {...rest}
    />
  );
}

/** Shows the first of several warnings about a drawing, one per line. The tooltip lists all of them. */
export function DrawingWarnings({ lines }: { readonly lines: string }) {
  if (lines === '') return null;
  return (
    <DrawingNote title={lines} className="mx-auto max-w-full text-warning">
      <TriangleAlert aria-hidden="true" className="size-3 shrink-0" />
      <span className="truncate">{lines.split('\n')[0]}</span>
    </DrawingNote>
  );
}

export interface EmptyDrawingProps {
  readonly icon?: ReactNode;
  readonly title: string;
  readonly detail?: string | undefined;
}

/** Message in the middle of an empty drawing that says why it is empty and what to do. */
export function EmptyDrawing({ icon, title, detail }: EmptyDrawingProps) {
  return (
    <div className="pointer-events-none absolute inset-0 flex flex-col items-center justify-center gap-1.5 p-6 text-center">
      {icon}
      <p className="selectable pointer-events-auto font-medium">{title}</p>
      {detail && <p className="selectable pointer-events-auto max-w-90 text-ink-2 text-sm">{detail}</p>}
    </div>
  );
}
