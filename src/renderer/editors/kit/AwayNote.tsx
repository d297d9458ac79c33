import { Unplug } from 'lucide-react';
import { GlassButton } from '../../kit/controls/GlassButton';

export interface AwayNoteProps {
  /** Explains the problem and what to do about it. */
  readonly text: string;
  /** Action that solves the problem. */
  readonly mend?:
    | { readonly label: string; readonly disabled?: boolean; readonly onClick: () => void }
    | undefined;
}

/** Bar above a drawing, shown while its program is not available. */
export function AwayNote({ text, mend }: AwayNoteProps) {
  return (
    <div
      role="status"
      className="flex min-h-8 shrink-0 flex-wrap items-center gap-x-2 gap-y-1 border-line border-b bg-warning-soft px-3 py-1 text-sm"
    >
      {/* The button moves to a line of its own before the text becomes narrower than this. */}
      <div className="flex max-w-max flex-1 basis-48 items-center gap-2">
        <Unplug aria-hidden="true" className="size-3.5 shrink-0 text-warning" />
        <span className="selectable min-w-0">{text}</span>
      </div>
      {mend && (
        <GlassButton size="xs" className="shrink-0" disabled={mend.disabled} onClick={mend.onClick}>
          {mend.label}
        </GlassButton>
      )}
    </div>
  );
}
