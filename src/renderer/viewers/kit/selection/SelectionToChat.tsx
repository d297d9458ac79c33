import { MessageSquarePlus } from 'lucide-react';
import type { RefObject } from 'react';
import { addSelectionToChat } from '../../../chat/client/nextMessage';
import { focusMessageBox } from '../../../chat/view/panel/focusMessageBox';
import { GlassButton } from '../../../kit/controls/GlassButton';
import { type ReadSelection, useSelectedText } from './useSelectedText';

export interface SelectionToChatProps extends ReadSelection {
  /** The scrolling element of the viewer. */
  readonly containerRef: RefObject<HTMLElement | null>;
  readonly sourcePath: string | undefined;
  /** Name of the source, shown with the excerpt. */
  readonly sourceName: string;
}

/** Shows a button that adds the selected text of a document to the next message. */
export function SelectionToChat({ containerRef, sourcePath, sourceName, ...reading }: SelectionToChatProps) {
  const { selected, hide } = useSelectedText(containerRef, sourcePath !== undefined, reading);
  if (!selected || !sourcePath) return null;

  const add = async () => {
    const { text, locator } = selected;
    hide();
    document.getSelection()?.removeAllRanges();
    const isAdded = await addSelectionToChat(sourcePath, { source_name: sourceName, locator, text });
    // The user usually goes on with a question about the text. A closed chat opens with the next frame.
    if (isAdded) requestAnimationFrame(focusMessageBox);
  };
  // Placed after the document, so that the Tab key leads from the document to the button.
  return (
    <div
      role="toolbar"
      aria-label="Selected text"
      className="pop fixed z-110 -translate-x-1/2"
      style={buttonPlace(selected)}
      // Taking the focus would remove the selection.
      onPointerDown={(event) => event.preventDefault()}
      onMouseDown={(event) => event.preventDefault()}
    >
      <GlassButton size="xs" className="h-7.5 bg-raised shadow-md" onClick={() => void add()}>
        <MessageSquarePlus aria-hidden="true" /> Add to chat
      </GlassButton>
    </div>
  );
}

/** Measures of the button in pixels. */
const HALF_WIDTH = 72;
const HEIGHT = 30;
const GAP = 14;
const MARGIN = 8;
/** Height in pixels at the bottom of the window that is kept free for toasts. */
const MESSAGE_HEIGHT = 72;

/** Returns a position below the end of the selection, or above it near the bottom of the window. */
function buttonPlace({ x, y }: { readonly x: number; readonly y: number }) {
  const left = Math.min(innerWidth - HALF_WIDTH, Math.max(HALF_WIDTH, x));
  const below = y + GAP;
  const lowest = innerHeight - MESSAGE_HEIGHT - HEIGHT;
  return { left, top: below <= lowest ? below : Math.max(MARGIN, Math.min(lowest, y - GAP - HEIGHT)) };
}
