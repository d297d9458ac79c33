const CAPS: Readonly<Record<string, string>> = {
  cmd: '⌘',
  command: '⌘',
  meta: '⌘',
  super: '⌘',
  ctrl: '⌃',
  control: '⌃',
  alt: '⌥',
  option: '⌥',
  shift: '⇧',
  enter: '↩',
  return: '↩',
  tab: '⇥',
  esc: '⎋',
  escape: '⎋',
  backspace: '⌫',
  delete: '⌦',
  space: '␣',
  up: '↑',
  down: '↓',
  left: '←',
  right: '→',
};

/** Returns the symbol on a key. */
export function keyCap(key: string): string {
  const name = key.toLowerCase();
  if (Object.hasOwn(CAPS, name)) return CAPS[name] ?? key;
  return key.length === 1 ? key.toUpperCase() : key;
}
