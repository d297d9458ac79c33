import { expect, test } from 'vitest';
import { menuKeysOf } from './menuKeys';

test('the items of all menus are reached by their keys, Quit among them', () => {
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
