import type { LucideIcon } from 'lucide-react';
import { shortcutKey } from '../../../shared/shortcutKey';

/** An action that menus, toolbars and keyboard shortcuts can offer. */
export interface Command<Context = void> {
  readonly id: string;
  readonly label: string;
  readonly icon?: LucideIcon;
  /** Keyboard shortcuts. Menus and tooltips show the first one. */
  readonly keys?: readonly KeyChord[];
  /** Whether the command is available. Always, if this is missing. */
  readonly when?: (context: Context) => boolean;
  readonly run: (context: Context) => void;
}

type Letter =
  | ('A' | 'B' | 'C' | 'D' | 'E' | 'F' | 'G' | 'H' | 'I' | 'J' | 'K' | 'L' | 'M')
  | ('N' | 'O' | 'P' | 'Q' | 'R' | 'S' | 'T' | 'U' | 'V' | 'W' | 'X' | 'Y' | 'Z');
type Digit = '0' | '1' | '2' | '3' | '4' | '5' | '6' | '7' | '8' | '9';
type Sign = ',' | '.' | '+' | '-' | '=' | '/' | '[' | ']' | '?';
type NamedKey =
  | ('Escape' | 'Enter' | 'Space' | 'Tab' | 'Delete' | 'Backspace' | 'Home' | 'End' | 'PageUp' | 'PageDown')
  | ('ArrowLeft' | 'ArrowRight' | 'ArrowUp' | 'ArrowDown')
  | ('F1' | 'F2' | 'F3' | 'F4' | 'F5' | 'F6' | 'F7' | 'F8' | 'F9' | 'F10' | 'F11' | 'F12');

/** A keyboard shortcut. "Mod" is Command or Control, and both work on every system. */
export type KeyChord = `${'' | 'Mod+'}${'' | 'Alt+'}${'' | 'Shift+'}${Letter | Digit | Sign | NamedKey}`;

export type PressedKey = Pick<
  KeyboardEvent,
  'key' | 'code' | 'keyCode' | 'ctrlKey' | 'metaKey' | 'altKey' | 'shiftKey'
>;

export const hasMod = ({ ctrlKey, metaKey }: Pick<PressedKey, 'ctrlKey' | 'metaKey'>): boolean =>
  ctrlKey || metaKey;

function partsOf(chord: KeyChord) {
  const [, mod, alt, shift, key = ''] = /^(Mod\+)?(Alt\+)?(Shift\+)?(.+)$/.exec(chord) ?? [];
  return { mod: mod !== undefined, alt: alt !== undefined, shift: shift !== undefined, key };
}

export function matchesChord(chord: KeyChord, event: PressedKey): boolean {
  const { mod, alt, shift, key } = partsOf(chord);
  if (mod !== hasMod(event) || alt !== event.altKey) return false;
  // Whether a sign or a digit needs Shift depends on the keyboard.
  if (shift !== event.shiftKey && !/^[^a-z]$/i.test(key)) return false;
  // Compares the position of the key, because macOS types another character while Option is held.
  if (alt && /^[A-Z]$/.test(key)) return event.code === `Key${key}`;
  if (alt && /^\d$/.test(key)) return event.code === `Digit${key}`;
  return (event.key === ' ' ? 'space' : shortcutKey(event).toLowerCase()) === key.toLowerCase();
}

const KEY_TEXTS: Readonly<Record<string, string>> = {
  Escape: 'Esc',
  Delete: 'Del',
  Backspace: '⌫',
  PageUp: 'Page Up',
  PageDown: 'Page Down',
  ArrowLeft: '←',
  ArrowRight: '→',
  ArrowUp: '↑',
  ArrowDown: '↓',
};

/** Returns a shortcut as menus and tooltips show it: "⌘⌥B" on macOS, "Ctrl+Alt+B" elsewhere. */
export function chordText(chord: KeyChord): string {
  const { mod, alt, shift, key } = partsOf(chord);
  const [modText, altText, shiftText] =
    dolva.platform === 'darwin' ? ['⌘', '⌥', '⇧'] : ['Ctrl+', 'Alt+', 'Shift+'];
  return `${mod ? modText : ''}${alt ? altText : ''}${shift ? shiftText : ''}${KEY_TEXTS[key] ?? key}`;
}

/**
 * Returns the command for a key. Commands that aren't available are skipped, so that other listeners can use
 * the key.
 */
export function commandOfKey<Context>(
  commands: readonly Command<Context>[],
  event: PressedKey,
  context: Context,
): Command<Context> | undefined {
  return commands.find(
    ({ keys, when }) => keys?.some((chord) => matchesChord(chord, event)) && (!when || when(context)),
  );
}
