import { expect, test } from 'vitest';
import { planElement, planOf } from '../../../plans/testing/planOf';
import { favoriteFolders, favoriteNames, favoritesOf, groupFavorites, keepOptionsFor } from './favorites';

test('favorites are listed by their folders, those outside of any first', () => {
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

test("what is kept for undo is nobody's favorite", () => {
  expect(favoriteNames({ favorites: ['Dolva undo 1a2b3c4d 0.0', 'Plain wall'] })).toEqual(['Plain wall']);
  expect(favoriteNames(null)).toEqual([]);
});

test('they are those of the selection, if it is of one type, or else of the tool in hand', () => {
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
])('a %s usually keeps %j', (type, fields) => {
  const usual = keepOptionsFor(type).filter(({ isUsual }) => isUsual);
  expect(usual.flatMap((option) => option.fields)).toEqual(fields);
});
