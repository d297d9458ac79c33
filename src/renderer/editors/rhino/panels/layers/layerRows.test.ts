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

test('layers stand below their parents, and those without one at the top', () => {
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
    'what is below a collapsed layer is hidden',
    { collapsed: new Set(['Walls']) },
    'Roof Walls Site Base Lost',
  ],
  ['the search looks at whole paths', { search: ' wall ' }, 'Walls Exterior Paint Base'],
  ['one filter is enough', { filters: new Set(['locked', 'empty']) }, 'Exterior Paint'],
  ['a layer is found by what is selected', { filters: new Set(['selected']) }, 'Base'],
  ['names backwards', { sort: -1, search: 'site' }, 'Site Base'],
])('%s', (_name, view, expected) => {
  const all: LayerView = { collapsed: new Set(), search: '', filters: new Set(), sort: 0 };
  const shown = visibleLayers(rows, { ...all, ...view }, contents);
  expect(shown.map(({ layer }) => layer.id).join(' ')).toBe(expected);
});

test('a run of layers is taken in either direction, and a layer with all below it', () => {
  expect(layersBetween(rows, 'Paint', 'Walls')).toEqual(['Walls', 'Exterior', 'Paint']);
  expect([...withSublayers(rows, new Set(['Walls']))]).toEqual(['Walls', 'Exterior', 'Paint']);
});

test('a new layer gets the first free name', () => {
  expect(newLayerName([{ name: 'New Layer 1' }, { name: 'New Layer 3' }])).toBe('New Layer 2');
});
