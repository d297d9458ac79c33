/** Puts the caret behind what is written to the chat in view. The hidden chats stay in the page, but inert. */
export function focusMessageBox(): void {
  const box = document.querySelector<HTMLElement>(
    '[data-chat-sidebar] [role=tabpanel]:not([inert]) [data-composer] [role=textbox]',
  );
  if (!box) return;
  box.focus();
  document.getSelection()?.selectAllChildren(box);
  document.getSelection()?.collapseToEnd();
}
