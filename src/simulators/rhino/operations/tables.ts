import { randomUUID } from 'node:crypto';
import { textOf } from '../../frame/values';
import type { State } from '../state';
import { withEntries } from './objects';
import { colorOf, type Fields, type Operation, refuse, replaced, thingsIn, withThings } from './operation';

type ListName = 'views' | 'planes' | 'positions' | 'layerStates' | 'blocks' | 'materials' | 'linetypes';

interface Named {
  readonly id?: string;
  readonly name: string;
}

/** Returns a function that recognises the item to which an operation refers by index, id or name. */
const isNamed =
  ({ index, id, name }: Fields) =>
  (item: Named, position: number): boolean =>
    index !== undefined ? position === index : id !== undefined ? item.id === id : item.name === name;

const nameIn = (fields: Fields, field = 'name'): string =>
  textOf(fields[field]).trim() || refuse(`"${field}" must be a name`);

function inList(
  list: ListName,
  change: (item: Named, fields: Fields, state: State) => Named | null,
): Operation {
  return (state, fields) => {
    const items = replaced<Named>(state[list], isNamed(fields), (item) => change(item, fields, state));
    return { state: { ...state, [list]: items } };
  };
}

const remove = (list: ListName) => inList(list, () => null);
const rename = (list: ListName, field = 'name') =>
  inList(list, (item, fields) => ({ ...item, name: nameIn(fields, field) }));
const find = <Item extends Named>(items: readonly Item[], fields: Fields): Item =>
  items.find(isNamed(fields)) ?? refuse('There is no such item.', 'not_found');

const add = (list: ListName, make: (state: State, fields: Fields) => Named): Operation => {
  return (state, fields) => {
    const item = make(state, fields);
    // An existing item with the same name is replaced.
    const others = (state[list] as readonly Named[]).filter(({ name }) => name !== item.name);
    return { state: { ...state, [list]: [...others, item] } };
  };
};

const placesOf = (state: State, fields: Fields) =>
  Object.fromEntries(thingsIn(state, fields).map(({ id, shape }) => [id, shape.matrix]));

/** Only affects what Rhino's own window shows, so the document stays the same. */
const shown: Operation = (state) => ({ state });

const setting =
  (name: 'sun' | 'ground_plane' | 'safe_frame' | 'focal_blur'): Operation =>
  (state, { op: _op, ...fields }) => {
    const before = state.settings[name];
    const unknown = Object.keys(fields).find((field) => !Object.hasOwn(before, field));
    if (unknown !== undefined) refuse(`There is no setting "${unknown}"`);
    return { state: { ...state, settings: { ...state.settings, [name]: { ...before, ...fields } } } };
  };

const standardLinetypes: Readonly<Record<string, string>> = {
  Border: '10,5,10,5,2,5',
  Center: '20,5,5,5',
  DashDot: '10,5,1,5',
  Dashed: '10,5',
  Dots: '1,5',
  Hidden: '5,5',
};

export const tableOperations: Readonly<Record<string, Operation>> = {
  'rh.namedview.save': add('views', (_state, fields) => ({
    name: nameIn(fields),
    parallel: false,
    lens_mm: 50,
    camera: [15_000, -15_000, 10_000],
    target: [0, 0, 0],
  })),
  'rh.namedview.restore': shown,
  'rh.namedview.rename': inList('views', (item, fields) => ({ ...item, name: nameIn(fields) })),
  'rh.namedview.delete': remove('views'),
  'rh.namedcplane.save': add('planes', (_state, fields) => ({ name: nameIn(fields), origin: [0, 0, 0] })),
  'rh.namedcplane.restore': shown,
  'rh.namedcplane.rename': rename('planes'),
  'rh.namedcplane.delete': remove('planes'),
  'rh.namedposition.save': add('positions', (state, fields) => ({
    id: randomUUID(),
    name: nameIn(fields),
    places: placesOf(state, fields),
  })),
  'rh.namedposition.update': inList('positions', (item, fields, state) => {
    const ids = Object.keys(find(state.positions, fields).places).filter((id) => state.objects.has(id));
    return { ...item, places: placesOf(state, { ids }) };
  }),
  'rh.namedposition.restore': (state, fields) => {
    const { places } = find(state.positions, fields);
    const things = Object.entries(places).flatMap(([id, matrix]) => {
      const thing = state.objects.get(id);
      return thing ? [{ ...thing, shape: { ...thing.shape, matrix } }] : [];
    });
    return { state: withThings(state, things) };
  },
  'rh.namedposition.rename': rename('positions'),
  'rh.namedposition.delete': remove('positions'),
  'rh.layerstate.save': add('layerStates', ({ layers }, fields) => ({
    name: nameIn(fields),
    layers: layers.map(({ id, visible, locked }) => ({ id, visible, locked })),
  })),
  'rh.layerstate.restore': (state, fields) => {
    const saved = new Map(find(state.layerStates, fields).layers.map((layer) => [layer.id, layer]));
    return {
      state: { ...state, layers: state.layers.map((layer) => ({ ...layer, ...saved.get(layer.id) })) },
    };
  },
  'rh.layerstate.rename': rename('layerStates', 'to'),
  'rh.layerstate.delete': remove('layerStates'),
  'rh.linetype.create': add('linetypes', (_state, fields) => {
    const pattern = textOf(fields.pattern);
    if (!pattern.split(',').every((part) => Number(part) > 0)) refuse('The pattern must hold lengths.');
    return { name: nameIn(fields), pattern };
  }),
  'rh.linetype.defaults': (state) => {
    const missing = Object.entries(standardLinetypes).flatMap(([name, pattern]) =>
      state.linetypes.some((type) => type.name === name) ? [] : [{ name, pattern }],
    );
    return { state: { ...state, linetypes: [...state.linetypes, ...missing] } };
  },
  'rh.linetype.current': (state, fields) => {
    const currentLinetype = state.linetypes.findIndex(isNamed(fields));
    return { state: { ...state, currentLinetype } };
  },
  'rh.linetype.delete': remove('linetypes'),
  'rh.material.create': add('materials', (_state, fields) => ({
    id: randomUUID(),
    name: nameIn(fields),
    type: 'Custom',
    color: [255, 255, 255],
    transparency: 0,
  })),
  'rh.material.update': inList('materials', (item, { id, ...fields }) => ({
    ...item,
    ...(fields.name !== undefined && { name: nameIn(fields) }),
    ...(fields.color !== undefined && { color: colorOf(fields, 'color') }),
  })),
  'rh.material.delete': remove('materials'),
  'rh.block.rename': rename('blocks'),
  'rh.block.delete': (state, fields) => {
    const { id } = find(state.blocks, fields);
    const isPlaced = [...state.objects.values()].some(
      ({ shape }) => shape.kind === 'instance' && shape.block === id,
    );
    if (isPlaced) refuse('The block is placed in the model.');
    return remove('blocks')(state, fields);
  },
  'rh.notes': (state, { text }) => {
    const { notes } = state.settings;
    if (notes.locked) refuse('The notes are locked.');
    const settings = { ...state.settings, notes: { ...notes, text: textOf(text) } };
    return { state: { ...state, settings } };
  },
  'rh.doctext': (state, fields) => {
    const before = Object.fromEntries(state.settings.document_text.map(({ key, value }) => [key, value]));
    const after = Object.entries(withEntries(before, fields)).map(([key, value]) => ({ key, value }));
    return { state: { ...state, settings: { ...state.settings, document_text: after } } };
  },
  'rh.light.update': (state, { op: _op, id, ...change }) => {
    const { settings } = state;
    const lights = replaced(
      settings.lights,
      (light) => light.id === id,
      (light) => ({ ...light, ...change }),
    );
    return { state: { ...state, settings: { ...settings, lights } } };
  },
  'rh.sun': setting('sun'),
  'rh.groundplane': setting('ground_plane'),
  'rh.safeframe': setting('safe_frame'),
  'rh.focalblur': setting('focal_blur'),
};
