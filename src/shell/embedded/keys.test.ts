import { expect, test } from 'vitest';
import { ALT, COMMAND, CONTROL, editingCommandsOf, SHIFT } from './keys';

test.each([
  ['a', COMMAND, 'darwin', ['selectAll']],
  ['z', COMMAND | SHIFT, 'darwin', ['redo']],
  ['ArrowUp', COMMAND | SHIFT, 'darwin', ['moveToBeginningOfDocumentAndModifySelection']],
  ['ArrowUp', ALT, 'darwin', []],
  ['a', CONTROL, 'darwin', []],
  // Except on macOS, the browser handles these shortcuts itself.
  ['a', CONTROL, 'linux', []],
] as const)('%s with %i on %s', (key, modifiers, platform, commands) => {
  expect(editingCommandsOf(key, modifiers, platform)).toEqual(commands);
});
