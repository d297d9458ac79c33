import type { MenuEntry, ShellWindow } from '../shell';

/** Action of a shortcut. Receives the window in which it was pressed. */
export type MenuKey = (window: Pick<ShellWindow, 'close'>) => void;

/**
 * Returns the actions of all shortcuts in a menu. The browser handles those of most standard items itself.
 * The exceptions are Quit, which would only quit the browser, and closing the window, because the browser's
 * own shortcut closes a tab.
 */
export function menuKeysOf(
  menu: readonly MenuEntry[],
  quit: (() => void) | null,
): ReadonlyMap<string, MenuKey> {
  const keys = new Map<string, MenuKey>();
  for (const entry of menu) {
    if (entry.kind === 'menu') for (const [key, run] of menuKeysOf(entry.entries, quit)) keys.set(key, run);
    else if (entry.kind === 'item' && entry.accelerator) keys.set(entry.accelerator, entry.run);
    else if (entry.kind === 'standard' && entry.role === 'quit' && quit) keys.set('CmdOrCtrl+Q', quit);
    else if (entry.kind === 'standard-menu' && entry.menu === 'window') {
      keys.set('CmdOrCtrl+Shift+W', (window) => window.close());
    }
  }
  return keys;
}
