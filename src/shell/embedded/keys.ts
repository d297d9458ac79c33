import type { KeyInput, Modifiers } from '../../shared/webViewWire';
import type { KeyPress } from '../browser';

export const ALT = 1;
export const CONTROL = 2;
export const COMMAND = 4;
export const SHIFT = 8;

export function keyPressOf({ key, modifiers }: KeyInput): KeyPress {
  return {
    key,
    alt: (modifiers & ALT) !== 0,
    control: (modifiers & CONTROL) !== 0,
    meta: (modifiers & COMMAND) !== 0,
  };
}

/** What a key does to a text on a Mac, where the system tells the engine; elsewhere the engine knows. */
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

export function editingCommandsOf(
  key: string,
  modifiers: Modifiers,
  platform: NodeJS.Platform,
): readonly string[] {
  const command = platform === 'darwin' && modifiers & COMMAND ? MAC_COMMANDS[key] : undefined;
  if (!command) return [];
  if (!(modifiers & SHIFT)) return [command];
  if (command === 'undo') return ['redo'];
  return [command.startsWith('move') ? `${command}AndModifySelection` : command];
}

export function keyParams(input: KeyInput, platform: NodeJS.Platform) {
  const { type, key, code, keyCode, location, isRepeat, modifiers, text } = input;
  return {
    // A key that writes nothing is "raw" to the engine.
    type: type === 'keyDown' && text === '' ? 'rawKeyDown' : type,
    key,
    code,
    modifiers,
    text,
    // What the key would write without Control or Alt; the engine finds shortcuts by it.
    unmodifiedText: text,
    windowsVirtualKeyCode: keyCode,
    location: location === 3 ? 0 : location,
    isKeypad: location === 3,
    autoRepeat: isRepeat,
    commands: type === 'keyDown' ? editingCommandsOf(key, modifiers, platform) : [],
  };
}
