import { TriangleAlert } from 'lucide-react';
import type { ReactNode } from 'react';
import { cn } from '../../kit/cn';

export interface DrawingNoteProps {
  readonly title?: string;
  readonly className?: string;
  readonly children: ReactNode;
}

/** Something short that has to be known of a drawing, along its edge. */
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

/** What is wrong with a drawing, a line each: the first is shown, and all with the pointer on it. */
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

/** In the middle of a drawing that shows nothing: why, and what to do. */
export function EmptyDrawing({ icon, title, detail }: EmptyDrawingProps) {
  return (
    <div className="pointer-events-none absolute inset-0 flex flex-col items-center justify-center gap-1.5 p-6 text-center">
      {icon}
      <p className="selectable pointer-events-auto font-medium">{title}</p>
      {detail && <p className="selectable pointer-events-auto max-w-90 text-ink-2 text-sm">{detail}</p>}
    </div>
  );
}
