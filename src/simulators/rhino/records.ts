import { crc32 } from 'node:zlib';
import type {
  RhinoCatalog,
  RhinoColor,
  RhinoObject,
  RhinoObjectDetails,
} from '../../shared/cad/rhino/document';
import type { RhinoPanelData, RhinoPanelName } from '../../shared/cad/rhino/panels';
import type { Document } from './Document';
import type { Rhino } from './Rhino';
import { boundsOf, type Drawing, drawingOf, typeNames } from './shapes';
import type { State, Thing } from './state';

export const COMMANDS = ['Delete', 'SelAll', 'SelNone', 'Wait'];

type Drawings = WeakMap<Thing['shape'], Drawing>;

const drawings: Drawings = new WeakMap();
/** Drawings of block instances, which also depend on the blocks. */
const instanceDrawings = new WeakMap<State['blocks'], Drawings>();

function drawingsFor({ blocks }: State, { kind }: Thing['shape']): Drawings {
  if (kind !== 'instance') return drawings;
  const known = instanceDrawings.get(blocks) ?? new WeakMap();
  instanceDrawings.set(blocks, known);
  return known;
}

export function drawingIn(state: State, { shape }: Thing): Drawing {
  const kept = drawingsFor(state, shape);
  const known = kept.get(shape);
  if (known) return known;
  const drawing = drawingOf(shape, (id) => state.blocks.find((block) => block.id === id)?.shapes ?? []);
  kept.set(shape, drawing);
  return drawing;
}

export function layerPath(state: State, id: string | null): string {
  const layer = state.layers.find((other) => other.id === id);
  if (!layer) return '';
  return layer.parent === null ? layer.name : `${layerPath(state, layer.parent)}::${layer.name}`;
}

/** Whether a layer and all its parent layers are visible and unlocked. */
export function isLayerEditable(state: State, id: string | null): boolean {
  const layer = state.layers.find((other) => other.id === id);
  return !layer || (layer.visible && !layer.locked && isLayerEditable(state, layer.parent));
}

export function colorOf(state: State, { layer, attributes }: Thing): RhinoColor {
  if (attributes.color_source === 'object') return attributes.object_color;
  return state.layers.find(({ id }) => id === layer)?.color ?? [0, 0, 0];
}

const sources = {
  layer: 'ColorFromLayer',
  parent: 'ColorFromParent',
  material: 'ColorFromMaterial',
  object: 'ColorFromObject',
} as const;

const crcOf = (value: unknown): number => crc32(JSON.stringify(value));

export function objectRecord(state: State, thing: Thing): RhinoObject {
  const { id, shape, name, layer, hidden, locked, groups, userText, attributes } = thing;
  const [type, description] = typeNames[shape.kind];
  const material = state.materials.findIndex((known) => known.id === attributes.render_material);
  return {
    id,
    type,
    description,
    name,
    layer,
    hidden,
    locked,
    groups,
    layer_path: layerPath(state, layer),
    color: colorOf(state, thing),
    color_source: sources[attributes.color_source],
    material_index: material,
    material_source: attributes.material_source === 'object' ? 'MaterialFromObject' : 'MaterialFromLayer',
    geometry_crc: crcOf(shape),
    attributes_crc: crcOf([name, layer, hidden, locked, groups, userText, attributes]),
    block:
      shape.kind === 'instance'
        ? (state.blocks.find((block) => block.id === shape.block)?.name ?? null)
        : null,
    bounds: boundsOf(shape, drawingIn(state, thing)),
    user_text: userText,
  };
}

export function detailsRecord(state: State, thing: Thing): RhinoObjectDetails {
  const { type, name, layer_path, bounds } = objectRecord(state, thing);
  const material = state.layers.find(({ id }) => id === thing.layer)?.material_id;
  const report = [
    `${type}${name === '' ? '' : ` "${name}"`}`,
    `  ID: ${thing.id}`,
    `  Layer: ${layer_path}`,
    `  Bounding box: ${bounds?.map((corner) => corner.map((value) => value.toFixed(1)).join(',')).join(' to ')}`,
  ].join('\n');
  const layer_material_name = state.materials.find(({ id }) => id === material)?.name ?? null;
  return { id: thing.id, report, attributes: { ...thing.attributes, layer_material_name } };
}

const instancesOf = (state: State, block: string): number =>
  [...state.objects.values()].filter(({ shape }) => shape.kind === 'instance' && shape.block === block)
    .length;

export function catalogRecord(document: Document, hasCommands: boolean): RhinoCatalog {
  const { state, serial, path, title, revision, counter, session } = document;
  const materials = state.materials.map((material, index) => ({ ...material, index }));
  return {
    document: serial,
    path,
    title,
    revision,
    counter,
    session,
    units: state.units.name,
    unit_scale_m: state.units.scale,
    tolerance: 0.01,
    angle_tolerance_deg: 1,
    layers: state.layers.map((layer, index) => ({
      ...layer,
      index,
      path: layerPath(state, layer.id),
      current: layer.id === state.currentLayer,
    })),
    materials,
    blocks: state.blocks.map(({ id, name, description, shapes }) => ({
      id,
      name,
      description,
      objects: shapes.length,
      instances: instancesOf(state, id),
    })),
    groups: [...new Set([...state.objects.values()].flatMap(({ groups }) => groups))],
    named_views: state.views.map(({ name }) => name),
    views: ['Top', 'Perspective', 'Front', 'Right'],
    display_modes: ['Wireframe', 'Shaded', 'Rendered', 'Ghosted', 'X-Ray', 'Arctic'].map((name) => ({
      id: name.toLowerCase(),
      name,
    })),
    linetypes: state.linetypes.map(({ name }, index) => ({ index, name })),
    render_materials: materials.map(({ id, name, color }) => ({ id, name, color })),
    ...(hasCommands && { commands: COMMANDS }),
  };
}

const indexed = <Item extends object>(items: readonly Item[]) =>
  items.map((item, index) => ({ ...item, index }));

/** Returns the data of a panel, or null if Dolva doesn't support the panel. */
export function panelData(rhino: Rhino, { state }: Document, name: string): RhinoPanelData | null {
  const panels: { readonly [Name in RhinoPanelName]: () => RhinoPanelData } = {
    named_views: () => indexed(state.views),
    named_cplanes: () => indexed(state.planes),
    named_positions: () =>
      state.positions.map(({ id, name: own, places }) => ({
        id,
        name: own,
        objects: Object.keys(places).length,
      })),
    layer_states: () => state.layerStates.map(({ name: own }) => own),
    linetypes: () =>
      indexed(state.linetypes).map((type) => ({ ...type, current: type.index === state.currentLinetype })),
    materials: () => state.materials.map(({ transparency: _unseen, ...material }) => material),
    blocks: () =>
      state.blocks.map(({ id, name: own }) => ({ id, name: own, instances: instancesOf(state, id) })),
    history: () => rhino.history.join('\n'),
    notes: () => state.settings.notes,
    document_text: () => state.settings.document_text,
    layouts: () => state.settings.layouts,
    lights: () => state.settings.lights,
    sun: () => state.settings.sun,
    ground_plane: () => state.settings.ground_plane,
    safe_frame: () => state.settings.safe_frame,
    focal_blur: () => state.settings.focal_blur,
  };
  return Object.hasOwn(panels, name) ? panels[name as RhinoPanelName]() : null;
}
