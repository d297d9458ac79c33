import { type RefObject, useEffect, useEffectEvent } from 'react';
import type { Stop } from '../../../shared/lifecycle';
import { shortcutKey } from '../../../shared/shortcutKey';
import { type Command, commandOfKey, hasMod } from './command';
import { guardChoices } from './guardChoices';

/** Returns whether it handled the key. If so, no other listener gets the key. */
export type KeyHandler = (event: KeyboardEvent) => boolean;

/** Like `KeyHandler`, but also called with the pane in use, or null if there is none. */
export type PageKeyHandler = (event: KeyboardEvent, pane: Element | null) => boolean;

interface TabListener {
  readonly root: HTMLElement;
  readonly handle: KeyHandler;
}

const tabListeners = new Set<TabListener>();
const pageListeners = new Set<PageKeyHandler>();

/**
 * Matches the panes of the page, such as the documents or the chat. While no element has the focus, keys go
 * to the pane that was used last.
 */
const PANES = '[data-pane]';
/** Matches popups. They keep all keys from the page behind them. */
const POPUPS = '[data-slot=dialog-content], [role=menu]';
/** Matches closed popups. They keep the focus while they fade out, but must not get keys any more. */
const CLOSED_POPUPS = ':is([data-slot=dialog-content], [role=menu])[data-state=closed]';
/** Matches the overlay of an open modal dialog. Other dialogs have none. */
const MODAL_DIALOG = '[data-slot=dialog-overlay]:not([data-state=closed])';
const FIELDS =
  'textarea, select, input:not([type=checkbox], [type=button], [type=radio], [type=range]), [contenteditable]:not([contenteditable=false])';
/** Matches lists, which use the keys that move through them, but no letters. */
const LISTS = '[role=tree], [role=listbox], [type=radio], [type=range]';
const LIST_KEYS = /^(Arrow.*|Page.*|Home|End|Enter|F2|Delete|Backspace| )$/;
/** Matches the keys that choose another entry of a closed drop-down list. */
const CHOICE_KEYS = /^(Arrow.*|Page.*|Home|End)$/;
/** Matches controls that keep the focus after a click, although the user continues elsewhere. */
const CONTROLS = 'a, button, summary, select, [type=checkbox], [type=button], [role=button], [role=tab]';
/** Matches notices, cards and banners. Clicking one leaves the focus where it was. */
const NOTICES = '[data-sonner-toaster], [role=status], [role=alert], [data-keeps-keyboard]';

export const isOnNotice = (target: EventTarget | null): boolean =>
  target instanceof Element && target.closest(NOTICES) !== null;

/** Whether a key types a character. On macOS, many of them need Option, such as "@" on a German keyboard. */
export const typesCharacter = (event: KeyboardEvent): boolean =>
  event.key.length === 1 && !hasMod(event) && (!event.altKey || dolva.platform === 'darwin');

/** Like `typesCharacter`, but without the space, because it also presses buttons. */
export const isWriting = (event: KeyboardEvent): boolean => event.key !== ' ' && typesCharacter(event);

/** Whether an element is a field for text, or inside of one. */
export const isInTextField = (element: Element | null): boolean =>
  element?.closest(FIELDS)?.matches('select') === false;

/** The pane that was used last. It gets the keys while no element has the focus. */
let lastPane: Element | null = null;

/** How the user has moved the focus: with a click, perhaps on a control, or with the Tab key. */
type Move = { readonly by: 'click'; readonly control: Element | null } | { readonly by: 'Tab' };

/** The last move shows whether a focused control is still in use. */
let lastMove: Move = { by: 'click', control: null };

/**
 * Decides which part of the page handles a key. The focused element comes first and calls `preventDefault`
 * for the keys it uses. An open dialog or menu is next, then a field or list, the visible document, and the
 * page.
 */
function onKeyDown(event: KeyboardEvent): void {
  const element = focusedElement(event);
  if (element?.closest(POPUPS)) return;
  // No element has the focus if a dialog has just disabled its focused button.
  if (!element && document.querySelector(MODAL_DIALOG)) return;
  // When Enter has removed the focus from a field, the next keys go to the pane around it.
  if (element) lastPane = element.closest(PANES) ?? lastPane;
  if (event.defaultPrevented || event.isComposing) return;

  // Each step of undo or redo takes the program a moment. While the key is held, dozens of them would queue up.
  if (event.repeat && !isInTextField(element) && hasMod(event) && /^[zy]$/i.test(shortcutKey(event))) {
    event.preventDefault();
    return;
  }

  const claim = element ? claimOf(element, event) : 'leaves';
  if (claim === 'uses' && element?.matches('select') && isOfTab(element) && CHOICE_KEYS.test(event.key)) {
    // Each entry that the user passes would change the model. On macOS, these keys open the list anyway.
    event.preventDefault();
    (element as HTMLSelectElement).showPicker();
    return;
  }
  const isReleased = claim === 'releases';
  if (isReleased && element instanceof HTMLElement) element.blur();
  const focused = isReleased ? null : element;
  const isTaken = claim !== 'uses' && (offerToTab(event, focused) || offerToPage(event, focused));
  // The control that has lost the focus must be neither pressed nor changed. A typed character is let
  // through, because a handler may have focused a field for it.
  if (isTaken || (isReleased && !isWriting(event))) event.preventDefault();
  else if (event.key === 'Tab') lastMove = { by: 'Tab' };
}

/**
 * What the focused element does with a key: it uses the key itself, leaves it to the document and the page,
 * or also releases the focus, because the user continues elsewhere.
 */
type Claim = 'uses' | 'leaves' | 'releases';

function claimOf(element: Element, event: KeyboardEvent): Claim {
  const isInTab = isOfTab(element);
  if (hasMod(event)) {
    // Leaving the field applies the typed value, so that it is saved as well.
    const isSaving = shortcutKey(event).toLowerCase() === 's';
    return isSaving && isInTab && isInTextField(element) ? 'releases' : 'leaves';
  }
  if (isLeftBehind(element, event, isInTab)) return 'releases';
  return usesKey(element, event, isInTab) ? 'uses' : 'leaves';
}

/**
 * Whether the user has moved on from the focused control. After clicking a control, the user continues in the
 * pane, and the shortcut of a tool must not select another entry in a list beside the drawing.
 */
function isLeftBehind(element: Element, event: KeyboardEvent, isInTab: boolean): boolean {
  const isClicked = lastMove.by === 'click' && element === lastMove.control;
  if (!isWriting(event)) return isClicked && isInTab && LIST_KEYS.test(event.key);
  // A notice keeps the focus until it has faded out, even after its button was clicked.
  const isAnswered = isOnNotice(element) && !element.matches(FIELDS);
  return isClicked || isAnswered || (isInTab && element.matches('select'));
}

function usesKey(element: Element, { key }: KeyboardEvent, isInTab: boolean): boolean {
  const field = element.closest(FIELDS);
  const isChoice = isInTab && field?.matches('select') === true;
  if (field && !isChoice) return !/^F\d/.test(key);
  // While the user moves through buttons and fields with Tab, the key isn't meant for the drawing.
  if (key === 'Tab') return lastMove.by === 'Tab' && !element.matches('canvas');
  if (LIST_KEYS.test(key) && (isChoice || element.closest(LISTS))) return true;
  return (key === ' ' || key === 'Enter') && element.closest(CONTROLS) !== null;
}

function onPointerDown({ target }: Event): void {
  // A menu or dialog returns the focus to the control that opened it, so a click inside changes nothing here.
  if (!(target instanceof Element) || target.closest(`${POPUPS}, [data-slot=popover-content]`)) return;
  if (isOnNotice(target)) return;
  lastPane = target.closest(PANES) ?? lastPane;
  // A text field keeps the focus after a click on its label, because the user wants to type there.
  const labelled = target.closest('label')?.control;
  const isTextField = labelled?.matches(FIELDS) && !labelled.matches('select');
  lastMove = { by: 'click', control: target.closest(CONTROLS) ?? (isTextField ? null : labelled) ?? null };
}

function onMouseDown(event: Event): void {
  const { target } = event;
  // Preventing the default keeps the focus where it is. Text can still be selected.
  if (isOnNotice(target) && !(target as Element).closest(`${FIELDS}, .selectable`)) event.preventDefault();
}

/** Returns the element that has the focus, or null. */
function focusedElement({ target }: Event): Element | null {
  // The target can also be the document or the window.
  const element = target && 'closest' in target ? (target as Element) : null;
  return element?.matches('body, [data-sonner-toast]') || element?.closest(CLOSED_POPUPS) ? null : element;
}

/** Returns the listeners of the visible documents. Hidden ones are inert. */
const shownTabs = () => [...tabListeners].filter(({ root }) => !root.closest('[inert]'));

/** Whether an element is in the same pane as a document, like its tab, toolbars and palettes. */
const hasInPane = ({ root }: TabListener, element: Element) =>
  (root.closest(PANES) ?? root).contains(element);

const isOfTab = (element: Element) => shownTabs().some((tab) => hasInPane(tab, element));

/** Returns the pane that was used last, or null before the first click and once that pane is closed. */
const usedPane = () => (lastPane?.checkVisibility() ? lastPane : null);

function offerToTab(event: KeyboardEvent, focused: Element | null): boolean {
  // Shortcuts pressed in a text field must not reach the document around it.
  if (isInTextField(focused)) return false;
  const pane = usedPane();
  return shownTabs().some(
    (tab) =>
      (focused ? hasInPane(tab, focused) : pane === null || pane.contains(tab.root)) && tab.handle(event),
  );
}

function offerToPage(event: KeyboardEvent, focused: Element | null): boolean {
  const pane = focused ? focused.closest(PANES) : usedPane();
  return [...pageListeners].some((handle) => handle(event, pane));
}

let stopGuarding: Stop | null = null;

function listen<Listener>(listeners: Set<Listener>, listener: Listener): Stop {
  // Adding the same listener twice has no effect.
  window.addEventListener('keydown', onKeyDown);
  window.addEventListener('pointerdown', onPointerDown, true);
  window.addEventListener('mousedown', onMouseDown, true);
  // On macOS, the system shows the lists, and Escape leaves them without a choice.
  if (dolva.platform !== 'darwin') stopGuarding ??= guardChoices(isOfTab);
  listeners.add(listener);
  return () => {
    listeners.delete(listener);
    if (tabListeners.size + pageListeners.size === 0) {
      window.removeEventListener('keydown', onKeyDown);
      window.removeEventListener('pointerdown', onPointerDown, true);
      window.removeEventListener('mousedown', onMouseDown, true);
      stopGuarding?.();
      stopGuarding = null;
    }
  };
}

/** Listens to the keys for a document: those pressed in its pane, or while no element has the focus. */
const listenInTab = (root: HTMLElement, handle: KeyHandler): Stop => listen(tabListeners, { root, handle });

/** Listens to the keys that nothing else on the page uses. */
export const listenInPage = (handle: PageKeyHandler): Stop => listen(pageListeners, handle);

export function useTabKeys(rootRef: RefObject<HTMLElement | null>, handle: KeyHandler): void {
  const handleNow = useEffectEvent(handle);
  useEffect(() => {
    const root = rootRef.current;
    return root ? listenInTab(root, (event) => handleNow(event)) : undefined;
  }, [rootRef]);
}

export function usePageCommands<Context>(commands: readonly Command<Context>[], context: Context): void {
  const handle = useEffectEvent(keysOf(commands, () => context));
  useEffect(() => listenInPage((event) => handle(event)), []);
}

/** Returns a key handler that runs the matching command. */
export function keysOf<Context>(commands: readonly Command<Context>[], context: () => Context): KeyHandler {
  return (event) => {
    const now = context();
    const command = commandOfKey(commands, event, now);
    command?.run(now);
    return command !== undefined;
  };
}
