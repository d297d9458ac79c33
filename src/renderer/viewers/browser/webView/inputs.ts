import type { KeyInput, Modifiers, PointerInput } from '../../../../shared/webViewWire';

/** Names of the mouse buttons, indexed by the `button` of an event. */
const BUTTONS = ['left', 'middle', 'right'] as const;
/** Returns the button that is held while the pointer moves, from the `buttons` of an event. */
const heldButton = (buttons: number) =>
  buttons & 1 ? 'left' : buttons & 2 ? 'right' : buttons & 4 ? 'middle' : 'none';

export function modifiersOf(event: MouseEvent | KeyboardEvent): Modifiers {
  const held = [event.altKey, event.ctrlKey, event.metaKey, event.shiftKey];
  return held.reduce((all, isHeld, place) => all | (isHeld ? 1 << place : 0), 0);
}

export function pointerInputOf(event: MouseEvent, type: PointerInput['type']): PointerInput {
  return {
    type,
    x: event.offsetX,
    y: event.offsetY,
    button: type === 'mouseMoved' ? heldButton(event.buttons) : (BUTTONS[event.button] ?? 'none'),
    buttons: event.buttons,
    clickCount: type === 'mouseMoved' ? 0 : event.detail,
    modifiers: modifiersOf(event),
  };
}

/** Returns the input for a web page, or null for a key that an input method handles. */
export function keyInputOf(event: KeyboardEvent, type: KeyInput['type'], isMac: boolean): KeyInput | null {
  const { key, code, keyCode, location, repeat: isRepeat } = event;
  if (event.isComposing || key === 'Process' || key === 'Dead' || key === 'Unidentified') return null;
  // On Windows, AltGr also counts as Control and Alt.
  const isAltGraph = event.getModifierState('AltGraph');
  const modifiers = isAltGraph ? modifiersOf(event) & ~0b11 : modifiersOf(event);
  const isCommand = event.metaKey || (!isAltGraph && (event.ctrlKey || (event.altKey && !isMac)));
  const isCharacter = [...key].length === 1;
  const text = key === 'Enter' ? '\r' : isCharacter && !isCommand ? key : '';
  return { type, key, code, keyCode, location, isRepeat, modifiers, text: type === 'keyDown' ? text : '' };
}

export function isPasteKey(
  { key, code, ctrlKey, metaKey, shiftKey }: KeyboardEvent,
  isMac: boolean,
): boolean {
  return (isMac ? metaKey : ctrlKey) ? code === 'KeyV' || key === 'v' : shiftKey && key === 'Insert';
}
