/**
 * Moves the caret to the end of the message in the visible chat. Hidden chats are in the page too, but inert.
 */
export function focusMessageBox(): void {
  const box = document.querySelector<HTMLElement>(
    '[data-chat-sidebar] [role=tabpanel]:not([inert]) [data-composer] [role=textbox]',
  );
  if (!box) return;
  box.focus();
  document.getSelection()?.selectAllChildren(box);
  document.getSelection()?.collapseToEnd();
}
