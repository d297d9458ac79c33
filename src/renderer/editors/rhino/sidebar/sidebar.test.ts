import { afterEach, expect, test, vi } from 'vitest';
import { helpAddress, searchCommands } from '../panels/help';
import { parseLinetype } from '../panels/parseLinetype';
import { storedTabs, storedWidth, toggled, withPanel } from './sidebarTabs';

afterEach(() => vi.unstubAllGlobals());

const keep = (text: string | null) => vi.stubGlobal('localStorage', { getItem: () => text });

test.each([
  [null, ['properties', 'layers', 'display', 'help'], 'properties'],
  ['{"not": "a list"}', ['properties', 'layers', 'display', 'help'], 'properties'],
  ['["layers", "gone", 7, "help"]', ['layers', 'help'], 'layers'],
  ['[]', [], 'properties'],
])('the stored value %s results in these tabs', (text, tabs, active) => {
  keep(text);
  expect(storedTabs()).toEqual({ tabs, active });
});

test('an invalid or unusable width is replaced', () => {
  const widths = ['300', '"wide"', '{', '9000'].map((text) => {
    keep(text);
    return storedWidth();
  });
  expect(widths).toEqual([300, 276, 276, 520]);
});

test('opening a panel adds its tab, and removing the tab closes the panel', () => {
  const two = { tabs: ['layers', 'help'], active: 'layers' };
  expect(withPanel(two, 'notes')).toEqual({ tabs: ['layers', 'help', 'notes'], active: 'notes' });
  expect(withPanel(two, 'help').tabs).toBe(two.tabs);
  expect(toggled(two, 'layers')).toEqual({ tabs: ['help'], active: 'help' });
  expect(toggled({ tabs: ['help'], active: 'help' }, 'help')).toEqual({ tabs: [], active: null });
});

test('a new linetype needs a name and a pattern', () => {
  expect(parseLinetype('Dash, 1, 0.5')).toEqual({ name: 'Dash', pattern: '1,0.5' });
  expect([parseLinetype('Dash'), parseLinetype(', 1')]).toEqual([null, null]);
});

test('commands are found by parts of their names, and the help URL depends on the configured address', () => {
  expect(searchCommands(['Box', 'TextBox', 'Line'], ' box')).toEqual(['Box', 'TextBox']);
  const base = 'https://help.example/en/';
  expect(helpAddress(base, null)).toBe('https://help.example/en/index.htm');
  expect(helpAddress(base, '../Box')).toBe('https://help.example/en/commands/..%2Fbox.htm');
  expect(helpAddress(undefined, 'Box')).toBeNull();
});
