import { randomUUID } from 'node:crypto';
import { textOf, textsOf } from '../../frame/values';
import type { Layer, State } from '../state';
import { colorOf, type Fields, layerIn, type Operation, refuse, replaced, withThings } from './operation';

const withLayer = (state: State, id: string, change: (layer: Layer) => Layer | null): State => ({
  ...state,
  layers: replaced(state.layers, (layer) => layer.id === id, change),
});

function update(state: State, fields: Fields): State {
  const { id } = layerIn(state, fields.id);
  const { op: _op, id: _id, current, render_material, linetype_name, color, plot_color, ...others } = fields;
  if (others.visible === false && id === state.currentLayer) refuse('The current layer stays on.');
  if (others.name === '') refuse('A layer needs a name.');
  const next = withLayer(state, id, (layer) => ({
    ...layer,
    ...others,
    ...(color !== undefined && { color: colorOf(fields, 'color') }),
    ...(plot_color !== undefined && { plot_color: colorOf(fields, 'plot_color') }),
    ...(render_material !== undefined && { material_id: textOf(render_material) || null }),
    ...(typeof linetype_name === 'string' && {
      linetype: state.linetypes.findIndex(({ name }) => name === linetype_name),
    }),
  }));
  return current === true ? { ...next, currentLayer: id } : next;
}

function remove(state: State, fields: Fields): State {
  const { id } = layerIn(state, fields.id);
  if (id === state.currentLayer) refuse('The current layer can’t be deleted.');
  if (state.layers.some(({ parent }) => parent === id)) refuse('The layer has layers below it.');
  if ([...state.objects.values()].some(({ layer }) => layer === id)) refuse('The layer holds objects.');
  return withLayer(state, id, () => null);
}

function duplicate(state: State, fields: Fields) {
  const source = layerIn(state, fields.id);
  const layer = { ...source, id: randomUUID(), name: `${source.name} Copy` };
  const copies =
    fields.objects === true ? [...state.objects.values()].filter(({ layer: own }) => own === source.id) : [];
  const things = copies.map((thing) => ({ ...thing, id: randomUUID(), layer: layer.id }));
  const next = { ...state, layers: [...state.layers, layer] };
  return {
    state: things.length > 0 ? withThings(next, things) : next,
    result: { layer: layer.id, created: things.map(({ id }) => id) },
  };
}

function move(state: State, fields: Fields): State {
  const layer = layerIn(state, fields.id);
  if (fields.direction === 'out') {
    const parent = state.layers.find(({ id }) => id === layer.parent)?.parent ?? null;
    return withLayer(state, layer.id, (own) => ({ ...own, parent }));
  }
  const siblings = state.layers.filter(({ parent }) => parent === layer.parent);
  const other = siblings[siblings.indexOf(layer) + (fields.direction === 'up' ? -1 : 1)];
  if (!other) return state;
  const swapped = (own: Layer) => (own === layer ? other : own === other ? layer : own);
  return { ...state, layers: state.layers.map(swapped) };
}

export const layerOperations: Readonly<Record<string, Operation>> = {
  'rh.layer.create': (state, { name, parent }) => {
    const above = parent === undefined || parent === null ? null : layerIn(state, parent).id;
    const isTaken = state.layers.some((layer) => layer.name === name && layer.parent === above);
    if (textOf(name) === '' || isTaken) refuse('A layer needs a name of its own.');
    const layer: Layer = {
      id: randomUUID(),
      name: textOf(name),
      parent: above,
      color: [0, 0, 0],
      visible: true,
      locked: false,
    };
    return { state: { ...state, layers: [...state.layers, layer] }, result: { layer: layer.id } };
  },
  'rh.layer.update': (state, fields) => ({ state: update(state, fields) }),
  'rh.layer.delete': (state, fields) => ({ state: remove(state, fields) }),
  'rh.layer.duplicate': duplicate,
  'rh.layer.move': (state, fields) => ({ state: move(state, fields) }),
  'rh.layer.all_on': (state) => ({
    state: { ...state, layers: state.layers.map((layer) => ({ ...layer, visible: true })) },
  }),
  'rh.layer.one_on': (state, fields) => {
    const { id } = layerIn(state, fields.id);
    const layers = state.layers.map((layer) => ({ ...layer, visible: layer.id === id }));
    return { state: { ...state, layers, currentLayer: id } };
  },
  'rh.layer.match': (state, fields) => {
    const { id: _id, name: _name, parent: _parent, ...look } = layerIn(state, fields.source);
    const targets = new Set(textsOf(fields.targets));
    const layers = state.layers.map((layer) => (targets.has(layer.id) ? { ...layer, ...look } : layer));
    return { state: { ...state, layers } };
  },
};
