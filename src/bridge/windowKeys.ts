import { shortcutKey } from '../shared/shortcutKey';
import type { Connection } from './Connection';

const isMac = /mac/i.test(navigator.platform);

/** Returns the shortcut of a key event in the notation of menus, such as `CmdOrCtrl+Shift+N`. */
function acceleratorOf(event: KeyboardEvent): string {
  const command = isMac ? event.metaKey : event.ctrlKey;
  const parts = [command && 'CmdOrCtrl', event.altKey && 'Alt', event.shiftKey && 'Shift'].filter(Boolean);
  const key = shortcutKey(event);
  return [...parts, key.length === 1 ? key.toUpperCase() : key].join('+');
}

let accelerators: ReadonlySet<string> = new Set();

export function isMenuKey(event: KeyboardEvent): boolean {
  return accelerators.has(acceleratorOf(event));
}

/** Calls the listener after all other listeners of the page, including those on the window. */
function onKeyAfterPage(listener: (event: KeyboardEvent) => void): void {
  const goLast = () => {
    removeEventListener('keydown', listener);
    addEventListener('keydown', listener);
  };
  addEventListener('keydown', goLast, true);
}

/** Sends the shortcuts of menu items to the shell. */
export function followMenuKeys(connection: Connection): void {
  connection.onShellMessage.on((message) => {
    if (message[0] === 'accelerators') accelerators = new Set(message[1]);
  });
  onKeyAfterPage((event) => {
    if (event.defaultPrevented || !isMenuKey(event)) return;
    event.preventDefault();
    connection.post(['accelerator', acceleratorOf(event)]);
  });
}

// Browser shortcuts that make no sense in a desktop app: for windows, tabs, reloading, files, printing,
// searching, the address bar, menus, history and help. The browser's search would only find text that is
// currently rendered. The shortcut of the developer tools stays available.
const BROWSER_KEYS = new Set([
  'F1',
  'F3',
  'F5',
  'F6',
  'F7',
  'F10',
  'F12',
  'Shift+F3',
  'Shift+F5',
  'Shift+F6',
  ...['F4', 'F5', 'Tab', 'PageUp', 'PageDown', '[', ']'].map((key) => `CmdOrCtrl+${key}`),
  ...[...'DEFGJKLNOPRSTUW123456789'].map((key) => `CmdOrCtrl+${key}`),
  ...[...'ABCDGJMNOPRTWY', 'Tab', 'Delete'].map((key) => `CmdOrCtrl+Shift+${key}`),
  // On macOS, these keys hide the app, move the caret or type special characters.
  ...(isMac ? ['CmdOrCtrl+Y'] : ['CmdOrCtrl+H', 'Shift+Escape']),
  ...(isMac ? [] : ['ArrowLeft', 'ArrowRight', 'Home', 'D', 'E', 'F'].map((key) => `Alt+${key}`)),
]);

const TEXT_FIELDS = 'input, textarea, [contenteditable]:not([contenteditable="false"])';

const UNDO_KEYS = new Set(['CmdOrCtrl+Z', ...(isMac ? [] : ['Alt+Backspace'])]);
const REDO_KEYS = new Set(['CmdOrCtrl+Shift+Z', ...(isMac ? [] : ['CmdOrCtrl+Y', 'Alt+Shift+Backspace'])]);

/**
 * Limits the browser's undo and redo to the focused text field. The browser has one history for all fields of
 * a page: without a limit, a shortcut meant for a drawing or the explorer would bring back a discarded message.
 */
function confineUndo(): void {
  onKeyAfterPage((event) => {
    const key = acceleratorOf(event);
    const isUndo = UNDO_KEYS.has(key);
    if (event.defaultPrevented || !(isUndo || REDO_KEYS.has(key))) return;
    event.preventDefault();
    const field = event.target instanceof Element ? event.target.closest<HTMLElement>(TEXT_FIELDS) : null;
    if (field) stepWithin(field, isUndo);
  });
}

/** Undoes or redoes one step, and takes it back if it has changed another field. */
function stepWithin(field: HTMLElement, isUndo: boolean): void {
  let isElsewhere = false;
  const filter = (event: Event) => {
    const isChange = event.type === 'input';
    if (isChange && event.target instanceof Node && field.contains(event.target)) return;
    if (isChange) isElsewhere = true;
    // The page must see neither the change nor the focus that moves there and back.
    event.stopImmediatePropagation();
  };
  const events = ['input', 'focus', 'blur', 'focusin', 'focusout'];
  for (const type of events) addEventListener(type, filter, true);
  document.execCommand(isUndo ? 'undo' : 'redo');
  if (isElsewhere) document.execCommand(isUndo ? 'redo' : 'undo');
  if (document.activeElement !== field) field.focus({ preventScroll: true });
  for (const type of events) removeEventListener(type, filter, true);
}

/** Disables the shortcuts and the context menu of the browser that shows the window. */
export function hideBrowserFeatures(): void {
  confineUndo();
  onKeyAfterPage((event) => {
    if (BROWSER_KEYS.has(acceleratorOf(event))) event.preventDefault();
  });
  addEventListener('contextmenu', (event) => {
    // For text, the browser's menu stays available, because it offers copying, pasting and spelling.
    const isText = event.target instanceof Element && event.target.closest(TEXT_FIELDS) !== null;
    if (!isText && getSelection()?.isCollapsed !== false) event.preventDefault();
  });
}
