import { expect, test } from 'vitest';
import { rhinoLayer, rhinoObject } from '../../testing/records';
import {
  flattenRhinoLayers,
  type LayerView,
  layerContents,
  layersBetween,
  newLayerName,
  visibleLayers,
  withSublayers,
} from './layerRows';

const layers = [
  rhinoLayer('Roof'),
  rhinoLayer('Exterior', { parent: 'Walls', path: 'Walls::Exterior', locked: true }),
  rhinoLayer('Walls'),
  rhinoLayer('Paint', { parent: 'Exterior', path: 'Walls::Exterior::Paint' }),
  rhinoLayer('Site'),
  rhinoLayer('Base', { parent: 'Site', path: 'Site::Wall base' }),
  rhinoLayer('Lost', { parent: 'gone' }),
];
const rows = flattenRhinoLayers(layers);
const objects = ['Roof', 'Walls', 'Exterior', 'Site', 'Base', 'Lost'].map((layer) =>
  rhinoObject(layer, { layer }),
);
const contents = layerContents(new Map(objects.map((object) => [object.id, object])), new Set(['Base']));

test('sublayers follow their parents, and layers without a parent are at the top level', () => {
  expect(rows.map(({ layer, depth, children }) => `${depth} ${layer.id} ${children}`)).toEqual([
    '0 Roof 0',
    '0 Walls 1',
    '1 Exterior 1',
    '2 Paint 0',
    '0 Site 1',
    '1 Base 0',
    '0 Lost 0',
  ]);
});

test.each<[string, Partial<LayerView>, string]>([
  [
    'sublayers of a collapsed layer are hidden',
    { collapsed: new Set(['Walls']) },
    'Roof Walls Site Base Lost',
  ],
  [
    'the search covers the whole path and collapsed layers',
    { search: ' wall ', collapsed: new Set(['Walls']) },
    'Walls Exterior Paint Base',
  ],
  ['a layer must match only one of the filters', { filters: new Set(['locked', 'empty']) }, 'Exterior Paint'],
  ['a filter finds the layers of selected objects', { filters: new Set(['selected']) }, 'Base'],
  ['layers are sorted by name in reverse order', { sort: -1, search: 'site' }, 'Site Base'],
])('%s', (_name, view, expected) => {
  const all: LayerView = { collapsed: new Set(), search: '', filters: new Set(), sort: 0 };
  const shown = visibleLayers(rows, { ...all, ...view }, contents);
  expect(shown.map(({ layer }) => layer.id).join(' ')).toBe(expected);
});

test('a range of layers can be selected in both directions, and a layer includes its sublayers', () => {
  expect(layersBetween(rows, 'Paint', 'Walls')).toEqual(['Walls', 'Exterior', 'Paint']);
  expect([...withSublayers(rows, new Set(['Walls']))]).toEqual(['Walls', 'Exterior', 'Paint']);
});

test('a new layer gets the first unused name', () => {
  expect(newLayerName([{ name: 'New Layer 1' }, { name: 'New Layer 3' }])).toBe('New Layer 2');
});
