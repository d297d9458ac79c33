import { type RefObject, useEffect, useEffectEvent } from 'react';
import type { Stop } from '../../../shared/lifecycle';
import { type Command, commandOfKey, hasMod } from './command';

/** Returns whether it took the key, which then does nothing else. */
export type KeyHandler = (event: KeyboardEvent) => boolean;

/** Also gets the pane that is in use, or null if there is none. */
export type PageKeyHandler = (event: KeyboardEvent, pane: Element | null) => boolean;

interface TabListener {
  readonly root: HTMLElement;
  readonly handle: KeyHandler;
}

const tabListeners = new Set<TabListener>();
const pageListeners = new Set<PageKeyHandler>();

/** A part of the page that has the keyboard as a whole, such as the documents or the chat. */
const PANES = '[data-pane]';
/** These keep all their keys, and with them the page behind. */
const POPUPS = '[data-slot=dialog-content], [role=menu]';
/** Popups that were closed keep the focus while they fade out, but keys are no longer meant for them. */
const CLOSED_POPUPS = ':is([data-slot=dialog-content], [role=menu])[data-state=closed]';
/** Only a dialog that keeps all else from being used lays this over it. */
const MODAL_DIALOG = '[data-slot=dialog-overlay]:not([data-state=closed])';
const FIELDS =
  'textarea, select, input:not([type=checkbox], [type=button], [type=radio], [type=range]), [contenteditable]:not([contenteditable=false])';
/** Keys move through lists; letters are not for them. */
const LISTS = '[role=tree], [role=listbox], [type=radio], [type=range]';
const LIST_KEYS = /^(Arrow.*|Page.*|Home|End|Enter|F2|Delete|Backspace| )$/;
/** Elements that a click leaves with the focus, though the user goes on elsewhere. */
const CONTROLS = 'a, button, summary, select, [type=checkbox], [type=button], [role=button], [role=tab]';
/** A click on a notice, card or banner leaves the keyboard where it was. */
const NOTICES = '[data-sonner-toaster], [role=status], [role=alert], [data-keeps-keyboard]';

export const isOnNotice = (target: EventTarget | null): boolean =>
  target instanceof Element && target.closest(NOTICES) !== null;

/** Whether a key writes a character, other than a space, which also presses buttons. */
export const isWriting = (event: KeyboardEvent): boolean =>
  event.key.length === 1 && event.key !== ' ' && !hasMod(event) && !event.altKey;

/**
 * The one order for the window's keys. The focused element comes first and marks what it uses by preventing
 * its default; then an open dialog or menu, a field or list, the document that is shown, and the page.
 */
function onKeyDown(event: KeyboardEvent): void {
  const element = focusedElement(event);
  if (element?.closest(POPUPS)) return;
  // While a dialog is open whose focused button was disabled, no element has the focus.
  if (!element && document.querySelector(MODAL_DIALOG)) return;
  // After a field was left by Enter, keys go to the pane around it.
  if (element) keyboard.pane = element.closest(PANES) ?? keyboard.pane;
  if (event.defaultPrevented || event.isComposing) return;
  const isLeft = element !== null && leaves(element, event);
  if (isLeft) element.blur();
  const focused = isLeft ? null : element;
  if (isKept(event, focused)) {
    if (event.key === 'Tab') startWalking();
    return;
  }
  const isTaken = offerToTab(event, focused) || offerToPage(event, focused);
  // A control that was left must be neither pressed nor changed. What is written may have got a field meanwhile.
  if (isTaken || (isLeft && !isWriting(event))) event.preventDefault();
  else if (event.key === 'Tab') startWalking();
}

/**
 * Whether a focused control gives the key, and with it the focus, to the pane that is in use: after a click the
 * user goes on there, and a list beside a drawing must not jump to another entry by the letters of a tool.
 */
function leaves(element: Element, event: KeyboardEvent): element is HTMLElement {
  if (!(element instanceof HTMLElement) || hasMod(event)) return false;
  const isClicked = element === keyboard.clicked;
  const ofTab = isOfTab(element);
  if (!isWriting(event)) return isClicked && ofTab && LIST_KEYS.test(event.key);
  // A notice that was answered keeps the focus until it has faded.
  const isAnswered = isOnNotice(element) && !element.matches(FIELDS);
  return isClicked || isAnswered || (ofTab && element.matches('select'));
}

/** Whether the focused element uses the key itself. */
function isKept(event: KeyboardEvent, focused: Element | null): boolean {
  if (!focused || hasMod(event)) return false;
  const { key } = event;
  const field = focused.closest(FIELDS);
  const isChoice = field?.matches('select') === true && isOfTab(field);
  if (field && !isChoice) return !/^F\d/.test(key);
  // Who goes through buttons and fields by Tab means nothing in the drawing.
  if (key === 'Tab') return keyboard.isWalking && !focused.matches('canvas');
  if (LIST_KEYS.test(key) && (isChoice || focused.closest(LISTS))) return true;
  return (key === ' ' || key === 'Enter') && focused.closest(CONTROLS) !== null;
}

/** Who has the keyboard, beyond what the focus says. */
const keyboard: {
  /** The pane that was used last: it has the keyboard while no element has the focus. */
  pane: Element | null;
  /** The control that has the focus because it was clicked. */
  clicked: Element | null;
  /** Whether the user moves the focus by Tab. */
  isWalking: boolean;
} = { pane: null, clicked: null, isWalking: false };

function startWalking(): void {
  keyboard.clicked = null;
  keyboard.isWalking = true;
}

function onPointerDown({ target }: Event): void {
  // A closed menu or dialog returns the focus to the control that opened it.
  if (!(target instanceof Element) || target.closest(`${POPUPS}, [data-slot=popover-content]`)) return;
  if (isOnNotice(target)) return;
  keyboard.pane = target.closest(PANES) ?? keyboard.pane;
  // A text field in its label keeps the focus: the user has clicked it to type there.
  const labelled = target.closest('label')?.control;
  const isTextField = labelled?.matches(FIELDS) && !labelled.matches('select');
  keyboard.clicked = target.closest(CONTROLS) ?? (isTextField ? null : labelled) ?? null;
  keyboard.isWalking = false;
}

function onMouseDown(event: Event): void {
  const { target } = event;
  // Without its default, the press moves no focus. Text can still be selected.
  if (isOnNotice(target) && !(target as Element).closest(`${FIELDS}, .selectable`)) event.preventDefault();
}

/** Returns null if no element has the focus. */
function focusedElement({ target }: Event): Element | null {
  // The target can also be the document or the window.
  const element = target && 'closest' in target ? (target as Element) : null;
  return element?.matches('body, [data-sonner-toast]') || element?.closest(CLOSED_POPUPS) ? null : element;
}

/** The documents that are shown; those behind them are inert. */
const shownTabs = () => [...tabListeners].filter(({ root }) => !root.closest('[inert]'));

/** All that stands in its pane belongs to a document: its tab, its bars and its palettes. */
const hasInPane = ({ root }: TabListener, element: Element) =>
  (root.closest(PANES) ?? root).contains(element);

const isOfTab = (element: Element) => shownTabs().some((tab) => hasInPane(tab, element));

/** Null before the first click, and once the pane is closed. */
const usedPane = () => (keyboard.pane?.checkVisibility() ? keyboard.pane : null);

function offerToTab(event: KeyboardEvent, focused: Element | null): boolean {
  // A field keeps its chords from the document around it.
  if (focused?.closest(FIELDS)?.matches('select') === false) return false;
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

function listen<Listener>(listeners: Set<Listener>, listener: Listener): Stop {
  // Adding it a second time changes nothing.
  window.addEventListener('keydown', onKeyDown);
  window.addEventListener('pointerdown', onPointerDown, true);
  window.addEventListener('mousedown', onMouseDown, true);
  listeners.add(listener);
  return () => {
    listeners.delete(listener);
    if (tabListeners.size + pageListeners.size === 0) {
      window.removeEventListener('keydown', onKeyDown);
      window.removeEventListener('pointerdown', onPointerDown, true);
      window.removeEventListener('mousedown', onMouseDown, true);
    }
  };
}

/** For a document: keys that are pressed in its pane, or while nothing has the keyboard. */
const listenInTab = (root: HTMLElement, handle: KeyHandler): Stop => listen(tabListeners, { root, handle });

/** For the page: keys that nothing else takes. */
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

/** Runs the commands of keys. */
export function keysOf<Context>(commands: readonly Command<Context>[], context: () => Context): KeyHandler {
  return (event) => {
    const now = context();
    const command = commandOfKey(commands, event, now);
    command?.run(now);
    return command !== undefined;
  };
}
