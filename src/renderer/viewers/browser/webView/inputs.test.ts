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
  ['a letter writes itself', press('ä'), false, 'ä', 0],
  ['a command writes nothing', press('a', { ctrlKey: true }), false, '', 2],
  ['AltGr is no command', press('@', { ctrlKey: true, altKey: true, isAltGraph: true }), false, '@', 0],
  ['Option writes on a Mac', press('ø', { altKey: true }), true, 'ø', 1],
  ['Alt writes nowhere else', press('a', { altKey: true }), false, '', 1],
  ['Enter begins a line', press('Enter'), false, '\r', 0],
])('%s', (_what, event, isMac, text, modifiers) => {
  expect(keyInputOf(event, 'keyDown', isMac)).toMatchObject({ text, modifiers });
});

test('a pointer that selects names the button that is held', () => {
  // Only these fields are read.
  const event = { offsetX: 1, offsetY: 2, button: 0, buttons: 1, detail: 0 } as MouseEvent;
  expect(pointerInputOf(event, 'mouseMoved')).toMatchObject({ button: 'left', clickCount: 0 });
});

test('what an input method is busy with stays with it', () => {
  expect(keyInputOf(press('Dead'), 'keyDown', false)).toBeNull();
});
