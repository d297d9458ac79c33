import { beforeEach, expect, test } from 'vitest';
import { FolderStore } from '../app/folders/FolderStore';
import { LayoutStore } from '../app/layout/LayoutStore';
import { fakeDolva } from '../dev/fakeDolva';
import { commandOfKey, type PressedKey } from '../kit/commands/command';
import { WORKBENCH_COMMANDS } from './commands';

const workbenchShortcut = (event: PressedKey) =>
  commandOfKey(Object.values(WORKBENCH_COMMANDS), event, undefined)?.run ?? null;
const none = {
  key: '',
  code: '',
  keyCode: 0,
  ctrlKey: false,
  metaKey: false,
  altKey: false,
  shiftKey: false,
};

beforeEach(() => {
  globalThis.dolva = fakeDolva().api;
});

test('each pane has a shortcut, and other shortcuts are left to others', () => {
  const { toggleLeft, toggleRight } = LayoutStore.getState();
  const b = { ...none, key: 'b', code: 'KeyB' };
  expect(workbenchShortcut({ ...b, ctrlKey: true })).toBe(toggleLeft);
  expect(workbenchShortcut({ ...b, metaKey: true })).toBe(toggleLeft);
  // With Option held, macOS types another character.
  expect(workbenchShortcut({ ...b, key: '∫', metaKey: true, altKey: true })).toBe(toggleRight);
  expect(workbenchShortcut({ ...b, ctrlKey: true, shiftKey: true })).toBeNull();
  expect(workbenchShortcut({ ...none, key: 'n', ctrlKey: true, altKey: true })).toBeNull();
});

test('a new chat needs a folder with a project', () => {
  const n = { ...none, key: 'n', ctrlKey: true };
  expect(workbenchShortcut(n)).toBeNull();
  const place = { path: '/work', name: 'work', key: '/work' };
  FolderStore.setState({ folder: { ...place, projectId: 'p1', status: 'ready', error: null } });
  expect(workbenchShortcut(n)).toEqual(expect.any(Function));
  FolderStore.setState({ folder: null });
});
