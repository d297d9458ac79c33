import { X } from 'lucide-react';
import type { DraftInputProps } from './DraftInput';
import { RhinoTextInput } from './fields';

export interface KeyedTextProps {
  readonly name: string;
  /** Null if the selected objects have different texts. */
  readonly value: string | null;
  readonly disabled?: boolean;
  onCommit: DraftInputProps['onCommit'];
  onRemove(): void;
}

/** A text field with its key, and a button that removes both. */
export const KeyedText = ({ name, value, disabled = false, onCommit, onRemove }: KeyedTextProps) => (
  <div data-key={name} className="group flex min-h-6 items-center gap-1.5 px-2 text-sm">
    <span title={name} className="w-26 shrink-0 truncate text-ink-2">
      {name}
    </span>
    <RhinoTextInput label={name} value={value} disabled={disabled} onCommit={onCommit} />
    <button
      type="button"
      title="Remove"
      aria-label={`Remove ${name}`}
      disabled={disabled}
      className="shrink-0 rounded-xs p-0.5 text-ink-3 opacity-0 hover:bg-hover hover:text-ink focus-visible:opacity-100 group-hover:opacity-100"
      onClick={onRemove}
    >
      <X aria-hidden="true" className="size-3" />
    </button>
  </div>
);
