import { expect, test } from 'vitest';
import { keyInputOf, pointerInputOf } from './inputs';

interface Held {
  readonly altKey?: boolean;
  readonly ctrlKey?: boolean;
  readonly metaKey?: boolean;
  readonly isAltGraph?: boolean;
}

const press = (key: string, { isAltGraph = false, ...held }: Held = {}) =>
  // Only these fields are read.
  ({ key, ...held, getModifierState: () => isAltGraph }) as unknown as KeyboardEvent;

test.each([
  ['a letter types itself', press('ä'), false, 'ä', 0],
  ['a shortcut types nothing', press('a', { ctrlKey: true }), false, '', 2],
  ['AltGr is not a shortcut', press('@', { ctrlKey: true, altKey: true, isAltGraph: true }), false, '@', 0],
  ['Option types a character on a Mac', press('ø', { altKey: true }), true, 'ø', 1],
  ['Alt types nothing on other systems', press('a', { altKey: true }), false, '', 1],
  ['Enter begins a new line', press('Enter'), false, '\r', 0],
])('%s', (_what, event, isMac, text, modifiers) => {
  expect(keyInputOf(event, 'keyDown', isMac)).toMatchObject({ text, modifiers });
});

test('a pointer that moves during a selection reports the held button', () => {
  // Only these fields are read.
  const event = { offsetX: 1, offsetY: 2, button: 0, buttons: 1, detail: 0 } as MouseEvent;
  expect(pointerInputOf(event, 'mouseMoved')).toMatchObject({ button: 'left', clickCount: 0 });
});

test('keys that an input method handles are not sent', () => {
  expect(keyInputOf(press('Dead'), 'keyDown', false)).toBeNull();
});
