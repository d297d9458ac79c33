import { type RefObject, useEffect, useEffectEvent } from 'react';
import type { Stop } from '../../../shared/lifecycle';
import { type Command, commandOfKey, hasMod } from './command';

/** Answers whether it took the key, which then does nothing else. */
export type KeyHandler = (event: KeyboardEvent) => boolean;

interface TabListener {
  readonly root: HTMLElement;
  readonly handle: KeyHandler;
}

const tabListeners = new Set<TabListener>();
const pageListeners = new Set<KeyHandler>();

/** A part of the page that has the keyboard as a whole, such as the documents or the chat. */
const PANES = '[data-pane]';
/** These keep all their keys, and with them the page behind. */
const POPUPS = '[data-slot=dialog-content], [role=menu]';
/** Only a dialog that keeps all else from being used lays this over it. */
const MODAL_DIALOG = '[data-slot=dialog-overlay]';
const FIELDS =
  'textarea, select, input:not([type=checkbox], [type=button], [type=radio], [type=range]), [contenteditable]:not([contenteditable=false])';
/** They are walked through by keys; letters are not for them. */
const LISTS = '[role=tree], [role=listbox], [type=radio], [type=range]';
const LIST_KEYS = /^(Arrow.*|Page.*|Home|End|Enter|F2|Delete|Backspace| )$/;
/** What Space and Enter press. */
const CONTROLS = 'a, button, summary, [type=checkbox], [type=button], [role=button], [role=tab]';

/**
 * The one order for the window's keys. What has the keyboard comes first and marks what it uses by preventing
 * its default; then an open dialog or menu, a field or list, the document that is shown, and the page.
 */
function onKeyDown(event: KeyboardEvent): void {
  const focused = focusedElement(event);
  if (focused?.closest(POPUPS)) return;
  // A dialog whose focused button was disabled has them, too.
  if (!focused && document.querySelector(MODAL_DIALOG)) return;
  if (event.key === 'Tab') lastPress.control = null;
  // Whoever leaves a field by Enter goes on in what is around it.
  if (focused) lastPress.pane = focused.closest(PANES);
  if (event.defaultPrevented || event.isComposing) return;
  const field = focused?.closest(FIELDS);
  // Whoever types keeps the keyboard: a field leaves no more than chords, and those of a document to no document.
  if (field && !hasMod(event) && !/^F\d/.test(event.key)) return;
  if (!hasMod(event) && LIST_KEYS.test(event.key) && focused?.closest(LISTS)) return;
  const control = event.key === ' ' || event.key === 'Enter' ? focused?.closest(CONTROLS) : null;
  // Whoever has clicked on a button goes on in the drawing, and would not press it again.
  const isPressed = control && control === lastPress.control && isOfTab(control);
  if (control && !isPressed) return;
  const forTab = !field || field.matches('select');
  const taken = (forTab && offerToTab(event, focused)) || [...pageListeners].some((handle) => handle(event));
  if (taken || isPressed) event.preventDefault();
}

/** Where the pointer was pressed last: what has the keyboard while no element has. */
const lastPress: { pane: Element | null; control: Element | null } = { pane: null, control: null };

function onPointerDown({ target }: Event): void {
  // What a menu or dialog was opened with has the keyboard again once it is closed.
  if (!(target instanceof Element) || target.closest(`${POPUPS}, [data-slot=popover-content]`)) return;
  lastPress.pane = target.closest(PANES);
  lastPress.control = target.closest(CONTROLS);
}

/** Null when nothing has the keyboard. */
function focusedElement({ target }: Event): Element | null {
  // Elements alone have it, and not the document or the window.
  const element = target && 'closest' in target ? (target as Element) : null;
  return element?.matches('body') ? null : element;
}

/** The documents that are shown; those behind them are inert. */
const shownTabs = () => [...tabListeners].filter(({ root }) => !root.closest('[inert]'));

/** All that stands in its pane belongs to a document: its tab, its bars and its palettes. */
const hasInPane = ({ root }: TabListener, element: Element) =>
  (root.closest(PANES) ?? root).contains(element);

const isOfTab = (element: Element) => shownTabs().some((tab) => hasInPane(tab, element));

function offerToTab(event: KeyboardEvent, focused: Element | null): boolean {
  const { pane } = lastPress;
  return shownTabs().some(
    (tab) =>
      (focused ? hasInPane(tab, focused) : pane === null || pane.contains(tab.root)) && tab.handle(event),
  );
}

function listen<Listener>(listeners: Set<Listener>, listener: Listener): Stop {
  // Adding it a second time changes nothing.
  window.addEventListener('keydown', onKeyDown);
  window.addEventListener('pointerdown', onPointerDown, true);
  listeners.add(listener);
  return () => {
    listeners.delete(listener);
    if (tabListeners.size + pageListeners.size === 0) {
      window.removeEventListener('keydown', onKeyDown);
      window.removeEventListener('pointerdown', onPointerDown, true);
    }
  };
}

/** For a document: keys that are pressed in its pane, or while nothing has the keyboard. */
const listenInTab = (root: HTMLElement, handle: KeyHandler): Stop => listen(tabListeners, { root, handle });

/** For the page: keys that nobody else wants. */
export const listenInPage = (handle: KeyHandler): Stop => listen(pageListeners, handle);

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
