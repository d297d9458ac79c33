import type { MenuEntry } from '../shell';

/**
 * What each key of a menu does. A browser's window knows the keys of the standard items by itself, but not that
 * of Quit, which would end the browser alone.
 */
export function menuKeysOf(
  menu: readonly MenuEntry[],
  quit: (() => void) | null,
): ReadonlyMap<string, () => void> {
  const keys = new Map<string, () => void>();
  for (const entry of menu) {
    if (entry.kind === 'menu') for (const [key, run] of menuKeysOf(entry.entries, quit)) keys.set(key, run);
    else if (entry.kind === 'item' && entry.accelerator) keys.set(entry.accelerator, entry.run);
    else if (entry.kind === 'standard' && entry.role === 'quit' && quit) keys.set('CmdOrCtrl+Q', quit);
  }
  return keys;
}
