import { focusDocument } from '../app/tabs/focusDocument';
import { focusMessageBox } from '../chat/view/panel/focusMessageBox';

import { isWriting } from '../kit/commands/keys';

const focusExplorer = () => document.querySelector<HTMLElement>('[data-pane=explorer] [role=tree]')?.focus();

/** Where letters begin or continue a message: the chat, and the middle of the window while no document is open. */
const FOR_MESSAGE = '[data-pane=chat], [data-pane=document]:not(:has([role=tabpanel]))';

/** Gives what is typed there, but in none of the fields, to the message. */
export function typeToChat(event: KeyboardEvent, pane: Element | null): boolean {
  // The browser writes the character into the field that now has the focus, unless the key counts as taken.
  if (isWriting(event) && pane?.matches(FOR_MESSAGE)) focusMessageBox();
  return false;
}

/** As they stand in the window. */
const PANES: readonly (readonly [name: string, focus: () => void])[] = [
  ['explorer', focusExplorer],
  ['document', focusDocument],
  ['chat', focusMessageBox],
];

/** Leads the keyboard to the next pane that is open, or to the one before; from anywhere else to the document. */
export function focusNextPane(step: 1 | -1): void {
  const current = document.activeElement?.closest<HTMLElement>('[data-pane]')?.dataset.pane;
  const open = PANES.filter(([name]) => document.querySelector(`[data-pane=${name}]:not([hidden])`));
  const at = open.findIndex(([name]) => name === (current ?? 'explorer'));
  open.at((at + step) % open.length)?.[1]();
}
