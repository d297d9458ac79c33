import { focusDocument } from '../app/tabs/focusDocument';
import { focusMessageBox } from '../chat/view/panel/focusMessageBox';

import { isWriting } from '../kit/commands/keys';

const focusExplorer = () => document.querySelector<HTMLElement>('[data-pane=explorer] [role=tree]')?.focus();

/**
 * Panes in which typing starts or continues a message: the chat, and the middle of the window while no
 * document is open.
 */
const FOR_MESSAGE = '[data-pane=chat], [data-pane=document]:not(:has([role=tabpanel]))';

/** Moves the focus to the message box when the user types in one of these panes outside a text field. */
export function typeToChat(event: KeyboardEvent, pane: Element | null): boolean {
  // Returning false lets the browser write the character into the newly focused field.
  if (isWriting(event) && pane?.matches(FOR_MESSAGE)) focusMessageBox();
  return false;
}

/** Panes in their order in the window. */
const PANES: readonly (readonly [name: string, focus: () => void])[] = [
  ['explorer', focusExplorer],
  ['document', focusDocument],
  ['chat', focusMessageBox],
];

/**
 * Focuses the next or previous open pane. From outside the panes it begins as if the explorer had the focus.
 */
export function focusNextPane(step: 1 | -1): void {
  const current = document.activeElement?.closest<HTMLElement>('[data-pane]')?.dataset.pane;
  const open = PANES.filter(([name]) => document.querySelector(`[data-pane=${name}]:not([hidden])`));
  const at = open.findIndex(([name]) => name === (current ?? 'explorer'));
  open.at((at + step) % open.length)?.[1]();
}
