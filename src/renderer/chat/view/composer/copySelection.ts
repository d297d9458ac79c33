import type { ClipboardEvent } from 'react';
import { serializeComposer } from './serializeComposer';

/**
 * What was copied out of a message last. It stays in this page: markup from the clipboard could come from
 * anywhere, and name any file.
 */
let copied = { text: '', markup: '' };

/** Copies or cuts a part of a message, as it would be sent. */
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

/** The markup behind a text from the clipboard, with its chips; null for a text from elsewhere. */
export function copiedMarkup(text: string): string | null {
  return text.replaceAll('\r\n', '\n') === copied.text ? copied.markup : null;
}
