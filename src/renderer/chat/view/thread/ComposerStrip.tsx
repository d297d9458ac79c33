import { X } from 'lucide-react';
import type { ReactNode } from 'react';
import { ToolbarIconButton } from '../../../kit/controls/toolbar';

export interface ComposerStripProps {
  readonly text: string;
  /** Without it, the strip can't be closed. */
  readonly onClose?: () => void;
  /** Buttons for the user's answer. */
  readonly children: ReactNode;
}

/** A line of text with buttons, attached to the top of the message box. */
export function ComposerStrip({ text, onClose, children }: ComposerStripProps) {
  return (
    // biome-ignore lint/a11y/useSemanticElements: a fieldset groups form fields, and there are none here.
    <div
      role="group"
      data-keeps-keyboard
      aria-label={text}
      className="mx-2 flex items-center gap-1 rounded-t-xl border border-line border-b-0 bg-surface py-1.5 pr-1.5 pl-3 text-base"
    >
      <span className="line-clamp-2 min-w-0 flex-1 text-ink-2 [overflow-wrap:anywhere]" title={text}>
        {text}
      </span>
      {children}
      {onClose && (
        <ToolbarIconButton aria-label="Close" title="Close" onClick={onClose}>
          <X className="size-3.5" />
        </ToolbarIconButton>
      )}
    </div>
  );
}
