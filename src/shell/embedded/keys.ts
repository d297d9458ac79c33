import type { Protocol } from 'devtools-protocol';
import { shortcutKey } from '../../shared/shortcutKey';
import type { KeyInput, Modifiers } from '../../shared/webViewWire';
import type { KeyPress } from '../browser';

export const ALT = 1;
export const CONTROL = 2;
export const COMMAND = 4;
export const SHIFT = 8;

export function keyPressOf({ key, keyCode, modifiers }: KeyInput): KeyPress {
  return {
    key,
    keyCode,
    alt: (modifiers & ALT) !== 0,
    control: (modifiers & CONTROL) !== 0,
    meta: (modifiers & COMMAND) !== 0,
  };
}

/**
 * Editing commands of shortcuts on macOS. There, the browser relies on the system for them; on other
 * platforms, it handles them itself.
 */
const MAC_COMMANDS: Readonly<Record<string, string>> = {
  a: 'selectAll',
  c: 'copy',
  x: 'cut',
  v: 'paste',
  z: 'undo',
  ArrowLeft: 'moveToBeginningOfLine',
  ArrowRight: 'moveToEndOfLine',
  ArrowUp: 'moveToBeginningOfDocument',
  ArrowDown: 'moveToEndOfDocument',
  Backspace: 'deleteToBeginningOfLine',
};

export function editingCommandsOf(key: string, modifiers: Modifiers, platform: NodeJS.Platform): string[] {
  const command = platform === 'darwin' && modifiers & COMMAND ? MAC_COMMANDS[key] : undefined;
  if (!command) return [];
  if (!(modifiers & SHIFT)) return [command];
  if (command === 'undo') return ['redo'];
  return [command.startsWith('move') ? `${command}AndModifySelection` : command];
}

export function keyParams(
  input: KeyInput,
  platform: NodeJS.Platform,
): Protocol.Input.DispatchKeyEventRequest {
  const { type, key, code, keyCode, location, isRepeat, modifiers, text } = input;
  return {
    // The DevTools protocol uses `rawKeyDown` for keys that produce no text.
    type: type === 'keyDown' && text === '' ? 'rawKeyDown' : type,
    key,
    code,
    modifiers,
    text,
    // Text of the key without Control or Alt. The browser uses it to detect shortcuts.
    unmodifiedText: text,
    windowsVirtualKeyCode: keyCode,
    location: location === 3 ? 0 : location,
    isKeypad: location === 3,
    autoRepeat: isRepeat,
    commands: type === 'keyDown' ? editingCommandsOf(shortcutKey(input), modifiers, platform) : [],
  };
}
