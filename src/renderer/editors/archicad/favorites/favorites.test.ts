import { expect, test } from 'vitest';
import { planElement, planOf } from '../../../plans/testing/planOf';
import { favoriteFolders, favoriteNames, favoritesOf, groupFavorites, keepOptionsFor } from './favorites';

test('favorites are grouped by folder, beginning with those outside all folders', () => {
  const doors = { name: 'Doors', favorites: ['Glass door'] };
  const rootFolder = {
    name: 'All',
    favorites: ['Plain wall'],
    subFolders: [
      { name: 'Interior', subFolders: [doors] },
      { name: 'Basic', favorites: [{ name: 'Thin wall' }] },
    ],
  };
  const folders = favoriteFolders({ rootFolder });
  const names = ['Glass door', 'Thin wall', 'Plain wall', 'New one'];
  expect(groupFavorites(names, folders, '')).toEqual([
    { folder: '', names: ['Plain wall', 'New one'] },
    { folder: 'Basic', names: ['Thin wall'] },
    { folder: 'Interior / Doors', names: ['Glass door'] },
  ]);
  expect(groupFavorites(names, folders, ' WALL ').flatMap((group) => group.names)).toEqual([
    'Plain wall',
    'Thin wall',
  ]);
});

test('favorites that Dolva stores for undo are not listed', () => {
  expect(favoriteNames({ favorites: ['Dolva undo 1a2b3c4d 0.0', 'Plain wall'] })).toEqual(['Plain wall']);
  expect(favoriteNames(null)).toEqual([]);
});

test('the favorites are those for the type of the selected elements, or else for the active tool', () => {
  const plan = planOf([planElement('Wall', 'a'), planElement('Wall', 'b'), planElement('Slab', 'c')]);
  const of = (selected: readonly string[], drawTool: string | null = null) =>
    favoritesOf({ plan, selected, drawTool });
  expect(of(['a', 'b'], 'slab')).toEqual({ kind: 'selection', type: 'Wall' });
  expect(of([], 'slab')).toMatchObject({ kind: 'tool', type: 'Slab' });
  for (const [selected, tool] of [
    [['a', 'c']],
    [['elsewhere']],
    [[], 'roof'],
    [[], 'measure'],
    [[]],
  ] as const) {
    expect(of(selected ?? [], tool).kind).toBe('none');
  }
});

test.each([
  ['Wall', ['id', 'referenceLineLocation']],
  ['Door', ['id', 'width', 'height', 'sillHeight']],
  ['Slab', ['id']],
])('by default, a %s keeps %j when a favorite is applied', (type, fields) => {
  const usual = keepOptionsFor(type).filter(({ isUsual }) => isUsual);
  expect(usual.flatMap((option) => option.fields)).toEqual(fields);
});
