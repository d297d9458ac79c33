import { Unplug } from 'lucide-react';
import { GlassButton } from '../../kit/GlassButton';

export interface AwayNoteProps {
  /** Why, and what to do about it. */
  readonly text: string;
  /** The one thing that mends it. */
  readonly mend?:
    | { readonly label: string; readonly disabled?: boolean; readonly onClick: () => void }
    | undefined;
}

/** Stands above the drawing while the program that it belongs to can't be worked with. */
export function AwayNote({ text, mend }: AwayNoteProps) {
  return (
    <div
      role="status"
      className="flex min-h-8 shrink-0 items-center gap-2 border-line border-b bg-warning-soft px-3 py-1 text-sm"
    >
      <Unplug aria-hidden="true" className="size-3.5 shrink-0 text-warning" />
      <span className="selectable min-w-0">{text}</span>
      {mend && (
        <GlassButton size="xs" className="shrink-0" disabled={mend.disabled} onClick={mend.onClick}>
          {mend.label}
        </GlassButton>
      )}
    </div>
  );
}
