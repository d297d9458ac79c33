import { expect, test, vi } from 'vitest';
import { fakeDolva } from '../../../dev/fakeDolva';
import type { RhinoTabEditor } from '../root/editors';
import { onRhinoKey } from './keys';

test.each([
  ['darwin', '@', { altKey: true }, true],
  ['darwin', 'l', { metaKey: true }, false],
  ['win32', 'l', { altKey: true }, false],
  ['win32', '5', {}, true],
] as const)('on %s, %s with %o is typed into the command line: %s', (platform, key, held, isTyped) => {
  globalThis.dolva = fakeDolva({ platform }).api;
  const focusCommandInput = vi.fn();
  // Keys that aren't shortcuts use only this part of an editor.
  const editor = { focusCommandInput } as unknown as RhinoTabEditor;
  const event = { key, altKey: false, ctrlKey: false, metaKey: false, shiftKey: false, ...held };
  expect(onRhinoKey(editor, event as KeyboardEvent)).toBe(false);
  expect(focusCommandInput).toHaveBeenCalledTimes(isTyped ? 1 : 0);
});
