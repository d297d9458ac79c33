import { MessageSquarePlus } from 'lucide-react';
import type { RefObject } from 'react';
import { addSelectionToChat } from '../../../chat/client/nextMessage';
import { GlassButton } from '../../../kit/GlassButton';
import { buttonPlace } from './buttonPlace';
import { type ReadSelection, useSelectedText } from './useSelectedText';

export interface SelectionToChatProps extends ReadSelection {
  /** The scrolling element of the viewer. */
  readonly containerRef: RefObject<HTMLElement | null>;
  readonly sourcePath: string | undefined;
  /** What the excerpt says it comes from. */
  readonly sourceName: string;
}

/** Offers a selected text of a document to the next message. */
export function SelectionToChat({ containerRef, sourcePath, sourceName, ...reading }: SelectionToChatProps) {
  const { selected, hide } = useSelectedText(containerRef, sourcePath !== undefined, reading);
  if (!selected || !sourcePath) return null;

  const add = () => {
    const { text, locator } = selected;
    hide();
    document.getSelection()?.removeAllRanges();
    void addSelectionToChat(sourcePath, { source_name: sourceName, locator, text });
  };
  // Stands after the document, so that the Tab key leads from one to the other.
  return (
    <div
      role="toolbar"
      aria-label="Selected text"
      className="pop fixed z-110 -translate-x-1/2"
      style={buttonPlace(selected, window)}
      // Taking the focus would end the selection.
      onPointerDown={(event) => event.preventDefault()}
      onMouseDown={(event) => event.preventDefault()}
    >
      <GlassButton size="xs" className="h-7.5 bg-raised shadow-md" onClick={add}>
        <MessageSquarePlus aria-hidden="true" /> Add to chat
      </GlassButton>
    </div>
  );
}
