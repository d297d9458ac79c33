import type { MenuEntry, ShellWindow } from '../shell';

/** What a key does, in the window in which it was pressed. */
export type MenuKey = (window: Pick<ShellWindow, 'close'>) => void;

/**
 * What each key of a menu does. A browser's window knows the keys of the standard items by itself, but not that
 * of Quit, which would end the browser alone, nor that of closing the window, where its own closes a tab.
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
