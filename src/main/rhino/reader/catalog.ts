import { basename } from 'node:path/win32';
import type { File3dm, Layer, RhinoModule } from 'rhino3dm';
import type { RhinoCatalog, RhinoColor, RhinoLayer } from '../../../shared/cad/rhino/document';

/** Metres per unit, keyed by the names used in the file. */
const RHINO_UNIT_SCALE: Readonly<Record<string, number>> = {
  Angstroms: 1e-10,
  Nanometers: 1e-9,
  Microns: 1e-6,
  Millimeters: 0.001,
  Centimeters: 0.01,
  Decimeters: 0.1,
  Meters: 1,
  Dekameters: 10,
  Hectometers: 100,
  Kilometers: 1000,
  Microinches: 2.54e-8,
  Mils: 2.54e-5,
  Inches: 0.0254,
  Feet: 0.3048,
  Yards: 0.9144,
  Miles: 1609.344,
};

const MAX_LEVELS = 32;

/**
 * Returns a function that finds the name of an enum value. The library's enum values are objects that don't
 * know their own names.
 */
export function choiceNames(choices: object): (value: unknown) => string | undefined {
  const names = new Map<unknown, string>(Object.entries(choices).map(([name, value]) => [value, name]));
  return (value) => names.get(value);
}

export function colorOf(color: unknown): RhinoColor {
  // The library returns all colours in this shape.
  const {
    r = 0,
    g = 0,
    b = 0,
  } = (color ?? {}) as { readonly r?: number; readonly g?: number; readonly b?: number };
  return [r, g, b];
}

interface Table<Item> {
  readonly count: number;
  get(index: number): Item;
}

export const itemsOf = <Item>(table: Table<Item>): readonly Item[] =>
  Array.from({ length: table.count }, (_, index) => table.get(index));

function rhinoLayerCatalog(file: File3dm): readonly RhinoLayer[] {
  const layers = itemsOf(file.layers());
  const byId = new Map(layers.map((layer) => [layer.id, layer]));
  const pathOf = (layer: Layer): string => {
    const names: string[] = [];
    // The limit prevents an endless loop: a damaged file can name a layer as its own parent.
    for (
      let at: Layer | undefined = layer;
      at && names.length < MAX_LEVELS;
      at = byId.get(at.parentLayerId)
    ) {
      names.unshift(at.name);
    }
    return names.join('::');
  };
  return layers.map((layer, index) => ({
    id: layer.id,
    index,
    name: layer.name ?? '',
    path: pathOf(layer),
    parent: byId.has(layer.parentLayerId) ? layer.parentLayerId : null,
    color: colorOf(layer.color),
    visible: layer.visible !== false,
    locked: layer.locked === true,
    current: false,
  }));
}

/**
 * Reads everything about the document except its objects. Fields that only a running Rhino knows stay empty.
 */
export function readCatalog(rhino: RhinoModule, file: File3dm, path: string): RhinoCatalog {
  const settings = file.settings();
  const units = choiceNames(rhino.UnitSystem)(settings.modelUnitSystem) ?? 'None';
  return {
    document: null,
    path,
    title: basename(path),
    revision: null,
    counter: 0,
    session: null,
    units,
    unit_scale_m: RHINO_UNIT_SCALE[units] ?? 1,
    tolerance: settings.modelAbsoluteTolerance || 0.001,
    angle_tolerance_deg: 1,
    layers: rhinoLayerCatalog(file),
    materials: itemsOf(file.materials()).map((material, index) => ({
      // The library's types lack this field.
      id: (material as unknown as { readonly id?: string }).id || String(index),
      index,
      name: material.name ?? '',
      color: colorOf(material.diffuseColor),
      transparency: material.transparency || 0,
    })),
    blocks: itemsOf(file.instanceDefinitions()).map((block) => ({
      id: block.id,
      name: block.name,
      description: block.description ?? '',
      objects: (block.getObjectIds() as readonly string[]).length,
      instances: 0,
    })),
    groups: [],
    named_views: [],
    views: [],
    display_modes: [],
  };
}
