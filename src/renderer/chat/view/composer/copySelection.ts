import type { ClipboardEvent } from 'react';
import { serializeComposer } from './serializeComposer';

/**
 * What was last copied from a message. It is kept in this page, because markup from the clipboard could come
 * from anywhere and refer to any file.
 */
let copied = { text: '', markup: '' };

/** Copies or cuts a part of a message, as the text that would be sent. */
export function copySelection(event: ClipboardEvent): void {
  const selection = document.getSelection();
  if (!selection || selection.isCollapsed) return;
  const part = document.createElement('div');
  part.append(selection.getRangeAt(0).cloneContents());
  copied = { text: serializeComposer(part), markup: part.innerHTML };
  event.clipboardData.setData('text/plain', copied.text);
  event.preventDefault();
  if (event.type === 'cut') document.execCommand('delete');
}

/**
 * Returns the markup with chips for a text from the clipboard, or null if the text wasn't copied from a
 * message.
 */
export function copiedMarkup(text: string): string | null {
  return text.replaceAll('\r\n', '\n') === copied.text ? copied.markup : null;
}
