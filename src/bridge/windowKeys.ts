import type { Connection } from './Connection';

const isMac = /mac/i.test(navigator.platform);

/** The event's keys as a menu writes them, such as `CmdOrCtrl+Shift+N`. */
function acceleratorOf(event: KeyboardEvent): string {
  const command = isMac ? event.metaKey : event.ctrlKey;
  const parts = [command && 'CmdOrCtrl', event.altKey && 'Alt', event.shiftKey && 'Shift'].filter(Boolean);
  const key = event.key.length === 1 ? event.key.toUpperCase() : event.key;
  return [...parts, key].join('+');
}

let accelerators: ReadonlySet<string> = new Set();

export function isMenuKey(event: KeyboardEvent): boolean {
  return accelerators.has(acceleratorOf(event));
}

/** Hears of keys after everything in the page had its chance at them, also whatever listens to the window. */
function onKeyAfterPage(listener: (event: KeyboardEvent) => void): void {
  const goLast = () => {
    removeEventListener('keydown', listener);
    addEventListener('keydown', listener);
  };
  addEventListener('keydown', goLast, true);
}

/** Passes on the keys of the menu's items. */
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

// New windows and tabs, closing and loading them anew, files, printing, searching, the address bar, menus,
// history, help: what a browser does on these keys, and no desktop app. Its search would know only what is drawn
// at the moment. Its developer tools stay on their own key.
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
  // On macOS these hide the app, move in a text and write signs.
  ...(isMac ? ['CmdOrCtrl+Y'] : ['CmdOrCtrl+H', 'Shift+Escape']),
  ...(isMac ? [] : ['ArrowLeft', 'ArrowRight', 'Home', 'D', 'E', 'F'].map((key) => `Alt+${key}`)),
]);

/** Keeps the browser that draws the window out of sight. */
export function hideBrowserFeatures(): void {
  onKeyAfterPage((event) => {
    if (BROWSER_KEYS.has(acceleratorOf(event))) event.preventDefault();
  });
  addEventListener('contextmenu', (event) => {
    // Its menu is still the best one for text: copy, paste, spelling.
    const isText =
      event.target instanceof Element &&
      event.target.closest('input, textarea, [contenteditable]:not([contenteditable="false"])') !== null;
    if (!isText && getSelection()?.isCollapsed !== false) event.preventDefault();
  });
}
