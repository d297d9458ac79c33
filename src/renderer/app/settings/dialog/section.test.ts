import { expect, test } from 'vitest';
import { findSections, type SettingsSection } from './section';

const section = (id: string, group: number, keywords: string): SettingsSection => ({
  id,
  label: id,
  group,
  keywords,
  icon: () => null,
  Content: () => null,
});
const SECTIONS = [
  section('Account', 0, 'name log out'),
  section('Plugins', 1, 'archicad pyrevit'),
  section('Appearance', 0, 'theme'),
];

test.each([
  ['', [['Account', 'Appearance'], ['Plugins']]],
  ['  LOG out ', [['Account']]],
  ['p', [['Plugins'], ['Appearance']]],
  ['account name', [['Account']]],
  ['nothing', []],
])('a search for %j finds %j', (search, expected) => {
  const found = findSections(SECTIONS, search);
  expect(found.map((group) => group.map(({ id }) => id))).toEqual(expected);
});
