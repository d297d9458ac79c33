import { expect, test, vi } from 'vitest';
import { menuKeysOf } from './menuKeys';

test('the shortcut of the Window menu closes the window in which it is pressed', () => {
  const close = vi.fn();
  menuKeysOf([{ kind: 'standard-menu', menu: 'window' }], null).get('CmdOrCtrl+Shift+W')?.({ close });
  expect(close).toHaveBeenCalledOnce();
});

test('the items of all menus have their shortcuts, including Quit', () => {
  const run = () => {};
  const quit = () => {};
  const entries = [
    { kind: 'item', label: 'New Window', accelerator: 'CmdOrCtrl+Shift+N', run },
    { kind: 'standard', role: 'quit' },
  ] as const;
  const menu = [{ kind: 'menu', label: 'File', entries }] as const;
  expect([...menuKeysOf(menu, quit)]).toEqual([
    ['CmdOrCtrl+Shift+N', run],
    ['CmdOrCtrl+Q', quit],
  ]);
  expect([...menuKeysOf(menu, null).keys()]).toEqual(['CmdOrCtrl+Shift+N']);
});
