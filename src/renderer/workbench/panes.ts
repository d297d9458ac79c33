import { shortcutKey } from '../../shared/shortcutKey';
import { focusDocument } from '../app/tabs/focusDocument';
import { focusMessageBox } from '../chat/view/panel/focusMessageBox';
import { hasMod } from '../kit/commands/command';
import { isWriting } from '../kit/commands/keys';

const focusExplorer = () => document.querySelector<HTMLElement>('[data-pane=explorer] [role=tree]')?.focus();

/** The middle of the window while no document is open. */
const NO_DOCUMENT = '[data-pane=document]:not(:has([role=tabpanel]))';

/** Panes in which typing starts or continues a message. */
const FOR_MESSAGE = `[data-pane=chat], ${NO_DOCUMENT}`;

/** Whether a key pastes outside a text field, where the browser has no place for the text. */
function isPastingNowhere(event: KeyboardEvent): boolean {
  const isField =
    event.target instanceof HTMLElement &&
    (event.target.isContentEditable || event.target.matches('input, textarea'));
  return hasMod(event) && !event.altKey && shortcutKey(event).toLowerCase() === 'v' && !isField;
}

/**
 * Moves the focus to the message box when the user types or pastes in one of these panes outside a text
 * field.
 */
export function typeToChat(event: KeyboardEvent, pane: Element | null): boolean {
  // Returning false lets the browser write the text into the newly focused field.
  if ((isWriting(event) || isPastingNowhere(event)) && pane?.matches(FOR_MESSAGE)) focusMessageBox();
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
  const open = PANES.filter(([name]) =>
    document.querySelector(`[data-pane=${name}]:not([hidden], ${NO_DOCUMENT})`),
  );
  const at = open.findIndex(([name]) => name === (current ?? 'explorer'));
  open.at((at + step) % open.length)?.[1]();
}
