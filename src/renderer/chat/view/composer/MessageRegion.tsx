import type { ComponentProps, MouseEvent } from 'react';
import { contentLanguage } from '../../../kit/text/contentLanguage';
import { openAttachment } from '../attachments/openAttachment';

export interface MessageRegionProps extends ComponentProps<'div'> {
  readonly placeholder: string;
  /** Whether only the placeholder is visible. */
  readonly empty: boolean;
  readonly disabled: boolean;
}

/**
 * Moves the caret behind a clicked chip, and opens the file of the chip. The browser sets the caret into the
 * chip, where typed text would be lost.
 */
function openChip({ target }: MouseEvent): void {
  const chips = '[data-file-path], [data-command], [data-tool]';
  const chip = target instanceof Element ? target.closest<HTMLElement>(chips) : null;
  if (!chip) return;
  const behind = document.createRange();
  behind.setStartAfter(chip);
  const next = chip.nextSibling;
  // The blank that separates the chip from the text.
  if (next instanceof Text && /^\s/.test(next.data)) behind.setStart(next, 1);
  behind.collapse(true);
  const selection = document.getSelection();
  selection?.removeAllRanges();
  selection?.addRange(behind);
  const { filePath, fileName = '', fileKind } = chip.dataset;
  if (!filePath) return;
  const kind = fileKind === 'folder' ? 'folder' : 'file';
  openAttachment({ local_path: filePath, name: fileName, kind, size: null });
}

/** The editable text. React renders the element but never its content. */
export function MessageRegion({ placeholder, empty, disabled, ...rest }: MessageRegionProps) {
  return (
    <div className="relative text-md leading-5.5">
      {/* Hidden instead of removed, because removing an element makes the browser begin a new undo step. */}
      <div
        aria-hidden="true"
        hidden={!empty}
        className="pointer-events-none absolute inset-x-3.5 top-2.5 truncate text-ink-3"
      >
        {placeholder}
      </div>
      {/* biome-ignore lint/a11y/useSemanticElements: a text area can't contain chips. */}
      {/* biome-ignore lint/a11y/useKeyWithClickEvents: only chips can be clicked, and the caret can't enter them. */}
      <div
        role="textbox"
        tabIndex={0}
        aria-multiline="true"
        aria-label="Message Dolva"
        aria-disabled={disabled || undefined}
        {...contentLanguage}
        contentEditable={disabled ? false : 'plaintext-only'}
        // With a direction of its own for each line, a long text would take 0.2 s for each key.
        // The box around the text shows that it has the focus.
        className="selectable max-h-60 [unicode-bidi:isolate] min-h-10 cursor-text overflow-y-auto whitespace-pre-wrap px-3.5 pt-2.5 pb-1 text-ink outline-transparent! [overflow-wrap:anywhere]"
        onClick={openChip}
        {...rest}
      />
    </div>
  );
}
