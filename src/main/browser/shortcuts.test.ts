import { expect, test } from 'vitest';
import { browserShortcutOf } from './shortcuts';

const NONE = { alt: false, control: false, meta: false };

test.each([
  ['F5', NONE, 'linux', 'reload'],
  ['R', { ...NONE, control: true }, 'win32', 'reload'],
  ['r', { ...NONE, meta: true }, 'darwin', 'reload'],
  // On macOS, this key combination belongs to the web page.
  ['r', { ...NONE, control: true }, 'darwin', null],
  ['ArrowLeft', { ...NONE, alt: true }, 'win32', 'back'],
  // On macOS, this key combination moves the text cursor by a word.
  ['ArrowLeft', { ...NONE, alt: true }, 'darwin', null],
  [']', { ...NONE, control: true }, 'linux', 'forward'],
  ['+', { ...NONE, control: true, alt: true }, 'linux', 'zoom-in'],
  ['ArrowLeft', NONE, 'linux', null],
] as const)('%s with %o on %s is %s', (key, held, platform, action) => {
  expect(browserShortcutOf({ key, keyCode: 0, ...held }, platform)).toBe(action);
});
