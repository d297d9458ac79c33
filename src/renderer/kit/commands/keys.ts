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

/** These keep all their keys, and with them the page behind. */
const POPUPS = '[data-slot=dialog-content], [role=menu]';
/** Only a dialog that keeps all else from being used lays this over it. */
const MODAL_DIALOG = '[data-slot=dialog-overlay]';
const FIELDS =
  'textarea, select, input:not([type=checkbox], [type=button]), [contenteditable]:not([contenteditable=false])';
/** What Space and Enter press. */
const CONTROLS =
  'a, button, summary, [type=checkbox], [type=button], [role=button], [role=tab], [role=treeitem], [role=option]';

/**
 * The one order for the window's keys. What has the keyboard comes first and marks what it uses by preventing
 * its default; then an open dialog or menu, a field, the document that is shown, and the page.
 */
function onKeyDown(event: KeyboardEvent): void {
  const focused = focusedElement(event);
  if (event.defaultPrevented || event.isComposing || focused?.closest(POPUPS)) return;
  // A dialog whose focused button was disabled has them, too.
  if (!focused && document.querySelector(MODAL_DIALOG)) return;
  if ((event.key === ' ' || event.key === 'Enter') && focused?.closest(CONTROLS)) return;
  const field = focused?.closest(FIELDS);
  // Whoever types keeps the keyboard: a field leaves no more than chords, and those of a document to no document.
  if (field && !hasMod(event)) return;
  const forTab = !field || field.matches('select');
  const taken = (forTab && offerToTab(event, focused)) || [...pageListeners].some((handle) => handle(event));
  if (taken) event.preventDefault();
}

/** Whether the pointer was pressed last in a pane beside the documents: whoever reads there means no document. */
let isBeside = false;

function onPointerDown({ target }: Event): void {
  isBeside = target instanceof Element && target.closest('aside') !== null;
}

/** Null when nothing has the keyboard. */
function focusedElement({ target }: Event): Element | null {
  // Elements alone have it, and not the document or the window.
  const element = target && 'closest' in target ? (target as Element) : null;
  return element?.matches('body') ? null : element;
}

function offerToTab(event: KeyboardEvent, focused: Element | null): boolean {
  return [...tabListeners].some(
    // Documents behind the one that is shown are inert.
    ({ root, handle }) =>
      (focused ? root.contains(focused) : !isBeside && !root.closest('[inert]')) && handle(event),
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

/** For a document: keys that are pressed inside its element, or while nothing has the keyboard. */
export const listenInTab = (root: HTMLElement, handle: KeyHandler): Stop =>
  listen(tabListeners, { root, handle });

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
